import type { Edit } from "../../../shared/source/edits"
import { serializeInThread } from "../../compiler/thread-calls"
import type { EditOptions } from "../history/edit-source"
import type { Projects } from "../projects"
import type { ViewProps, ViewState } from "../view-state"
import { compileInfo } from "./compile-info"

/** A project's composition: what it compiles to, its edits and their history. */
export function sourceHandlers({ projects, view }: { projects: Projects; view: ViewState }) {
  return {
    "project:compile": (project: string, held?: number) => compileInfo(projects, project, held),
    "project:current-build": (project: string) => projects.state(project).builds.current(),
    "project:edit": (project: string, edits: Edit[], coalesce?: string) => projects.edit(project, edits, { coalesce }),
    "project:apply-edits": (
      project: string,
      edits: Edit[],
      { coalesce, label, isWhole }: Pick<EditOptions, "coalesce" | "label" | "isWhole"> = {},
    ) => projects.edit(project, edits, { coalesce, label, isWhole }),
    "project:serialize": (project: string, sources: string[]) =>
      serializeInThread({ dir: projects.get(project).dir, sources }),
    "project:view-set": (project: string, source: string, props: ViewProps) =>
      view.set(projects.get(project).id, source, props),

    "project:undo-state": (project: string) => projects.undoState(project),
    "project:history-jump": (project: string, steps: number) => projects.jump(project, steps),
    "project:user-edits": (project: string, since?: number) => projects.userEditsSince(project, since),
  }
}
