import type { CompileResult } from "../../compiler/compile"
import { type Overrides, readOverrides } from "../../edit/overrides"
import { changeBetween, type Splice } from "../../edit/source/splice"
import type { Projects } from "../projects"
import type { ProjectView } from "../view-state"

/** What a window needs to run a project and to edit it. After a failed compile all but the error is of the last good one. */
export interface CompileInfo extends Partial<Pick<CompileResult, "code" | "controls" | "files" | "entry">> {
  /** What has changed in the code that the window has: then only that is sent. */
  codeChange?: Splice
  /** Whether the project compiles as it is now. */
  ok: boolean
  /** A later build has a higher one. */
  number: number
  error?: string
  /** How the editor shows elements, by address. */
  view: ProjectView
  overrides: Overrides
}

/** `held` is the number of the build whose code the window has. */
export async function compileInfo(projects: Projects, project: string, held?: number): Promise<CompileInfo> {
  const { record, dir, builds } = projects.state(project)
  const latest = await projects.compile(project)
  const { ok, number, error } = latest
  const good = ok ? latest : builds.compiled
  const [kept = {}, overrides] = await Promise.all([projects.view?.get(record.id), readOverrides(dir)])
  const known = [builds.compiled, builds.before].find((build) => build && build.number === held)
  return {
    ok,
    number,
    error,
    ...(known && good ? { codeChange: changeBetween(known.code!, good.code!) } : { code: good?.code }),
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
