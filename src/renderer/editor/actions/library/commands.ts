// What works on the files that a project is made with.

import { counted } from "../../../../shared/numbers"
import { projectCommands } from "../../commands/command"
import { projectView, setProjectView } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { hasPicked } from "../../project/library/libraries"
import { attempt, notify } from "../../ui/toast"
import { goUp, newBin } from "./bins"
import { pickFiles } from "./import-files"
import { offlineTargets, relinkSelected } from "./relink"
import { clearSelected } from "./remove-files"

export const FILE_COMMANDS = projectCommands([
  {
    id: "file.import",
    title: "Import Media...",
    words: "add footage video photos music",
    menu: "File",
    group: 1,
    run: (project) => pickFiles(project),
  },
])

export const LIBRARY_COMMANDS = projectCommands([
  { id: "file.credits", title: "Copy Credits", menu: "File", group: 2, run: copyCredits },
  {
    id: "media.relink",
    title: "Relink Media...",
    menu: "Clip",
    group: 5,
    isEnabled: (project) => offlineTargets(project).length > 0,
    run: relinkSelected,
  },
  {
    id: "assets.remove",
    title: "Remove from Project",
    icon: "trash",
    label: ({ libraries }) => (libraries.shown().scope === "project" ? "Remove from Project" : "Delete from Library"),
    isEnabled: ({ libraries }) => hasPicked(libraries.shown()),
    run: clearSelected,
  },
  {
    id: "assets.list",
    title: "List View",
    icon: "list",
    menu: "View",
    submenu: "Project Panel",
    isChecked: () => projectView() === "list",
    run: () => setProjectView("list"),
  },
  {
    id: "assets.thumbnails",
    title: "Thumbnail View",
    icon: "thumbnails",
    menu: "View",
    submenu: "Project Panel",
    isChecked: () => projectView() === "thumbnails",
    run: () => setProjectView("thumbnails"),
  },
  {
    id: "assets.up",
    title: "Up One Level",
    icon: "arrowUp",
    menu: "View",
    submenu: "Project Panel",
    group: 1,
    isEnabled: ({ libraries }) => libraries.own.bin() !== undefined,
    run: goUp,
  },
  {
    id: "assets.newBin",
    title: "New Bin",
    icon: "newFolder",
    menu: "View",
    submenu: "Project Panel",
    group: 1,
    run: newBin,
  },
])

async function copyCredits({ id, main }: EditorProject): Promise<void> {
  await attempt(async () => {
    const { text, unknown } = await main.invoke("project:credits", id)
    if (text) await navigator.clipboard.writeText(text)
    const copied = text ? "Credits copied." : "No credits are required."
    if (unknown.length === 0) notify(copied)
    else notify(`${copied} Rights are unknown for ${counted(unknown.length, "file")}.`, "error")
  })
}
