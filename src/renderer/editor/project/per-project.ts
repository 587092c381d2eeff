import { runWithOwner } from "solid-js"
import type { EditorProject } from "./editor-project"

/** What a room keeps of each project: made when it is first asked for, and gone with the project. */
export function perProject<State extends object>(
  create: (project: EditorProject) => State,
): (project: EditorProject) => State {
  const made = new WeakMap<EditorProject, State>()
  return (project) => {
    const known = made.get(project)
    if (known) return known
    const state = runWithOwner(project.owner, () => create(project))!
    made.set(project, state)
    return state
  }
}
