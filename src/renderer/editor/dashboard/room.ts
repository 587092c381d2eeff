/*
 * Gathers what the dashboard adds to the editor into one `Room`: commands and the keys that run
 * them, the page itself, its dialogs, and entries for the search.
 */
import type { Room } from "../commands/room"
import { setRoute } from "../project/route"
import { DASHBOARD_COMMANDS, WORKSPACE_COMMANDS } from "./commands"
import { Dashboard } from "./dashboard"
import { DashboardDialogs } from "./dialogs"
import { workspaceEntries } from "./workspaces/workspace-entries"

export const DASHBOARD: Room = {
  commands: [...DASHBOARD_COMMANDS, ...WORKSPACE_COMMANDS],
  keys: [
    { keys: ["n", "mod", "alt", "!shift"], command: "file.newProject", isEverywhere: true },
    { keys: ["o", "mod", "!shift", "!alt"], command: "file.open", isEverywhere: true },
  ],
  page: { name: "projects", title: "Projects", icon: "folder", place: "over", view: Dashboard },
  dialogs: DashboardDialogs,
  // A function, so every call lists the workspaces and the open project as they are then.
  entries: () => [
    { title: "Go to Projects", words: "dashboard home", icon: "folder", run: () => setRoute({ name: "projects" }) },
    ...workspaceEntries(),
  ],
}
