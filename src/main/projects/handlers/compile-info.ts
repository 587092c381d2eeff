import type { CompileResult } from "../../compiler/compile"
import type { Overrides } from "../../edit/overrides"
import type { Projects } from "../projects"
import type { ProjectView } from "../view-state"

/** What a window needs to run a project and to edit it. After a failed compile all but the error is of the last good one. */
export interface CompileInfo extends Partial<Pick<CompileResult, "code" | "controls" | "files" | "entry">> {
  /** Whether the project compiles as it is now. */
  ok: boolean
  /** A later build has a higher one. */
  number: number
  error?: string
  /** How the editor shows elements, by address. */
  view: ProjectView
  overrides: Overrides
}

export async function compileInfo(projects: Projects, project: string): Promise<CompileInfo> {
  const { record, dir, builds } = projects.state(project)
  // With it comes the parser that the first copy needs: it loads while the project compiles.
  const [latest, { readOverrides }] = await Promise.all([projects.compile(project), import("../../edit/overrides")])
  const { ok, number, error } = latest
  const good = ok ? latest : builds.compiled
  const [kept = {}, overrides] = await Promise.all([projects.view?.get(record.id), readOverrides(dir)])
  return {
    ok,
    number,
    error,
    code: good?.code,
    controls: good?.controls,
    files: good?.files,
    entry: good?.entry,
    view: merged(good?.view ?? {}, kept),
    overrides,
  }
}

/** What the editor keeps of an element wins over what its source says. */
function merged(written: ProjectView, kept: ProjectView): ProjectView {
  const own = Object.entries(kept).map(([source, props]) => [source, { ...written[source], ...props }])
  return { ...written, ...Object.fromEntries(own) }
}
