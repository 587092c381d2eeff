/*
 * Builds the menu of one project row as a plain list of entries, joining the changes of the
 * project itself with the entries for workspaces and for its plan. What needs more of the page,
 * such as renaming in place, is left to the callbacks in `open`.
 */
import type { Label } from "../../../../shared/plan/labels"
import { openProject } from "../../project/open-project"
import type { MenuEntry } from "../../ui/menu/entries"
import { planEntries } from "../plan/save-plan"
import type { ProjectRow } from "../projects"
import { moveEntries } from "../workspaces/workspace-menu"
import { BIN, duplicateProject, removeProject, revealProject, trashProject } from "./project-changes"

/**
 * `rename` is used directly below, while the whole object also goes to `planEntries`.
 */
interface Openers {
  rename: () => void
  plan: () => void
  labels: () => void
}

/** What can be done with a project on the Projects page. Of one whose folder is gone only its place in the lists is left. */
export function rowMenu(project: ProjectRow, labels: readonly Label[], open: Openers): MenuEntry[] {
  // Worked out once for each call, so a menu built earlier doesn't follow a folder that goes
  // missing or comes back.
  const disabled = !project.available
  return [
    { label: "Open", disabled, run: () => void openProject(project.id) },
    { label: "Rename", disabled, run: open.rename },
    { label: "Duplicate", disabled, run: () => void duplicateProject(project) },
    { label: "Reveal in Folder", disabled, run: () => void revealProject(project) },
    { label: "Move to Workspace", items: moveEntries(project) },
    { separator: true },
    ...planEntries(project, labels, open),
    { separator: true },
    { label: "Remove from List", run: () => void removeProject(project) },
    { label: `Move to ${BIN}…`, disabled, run: () => void trashProject(project) },
  ]
}
