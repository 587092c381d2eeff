import { bridge } from "../../host/bridge"
import type { Command } from "../commands/command"
import { openProject, setRoute } from "../project/open-project"
import { errText, notify } from "../ui/toast"

export const DASHBOARD_COMMANDS: Command[] = [
  {
    id: "file.newProject",
    title: "New Project…",
    icon: "plus",
    menu: "File",
    run: () => setRoute({ name: "projects" }),
  },
  {
    id: "file.open",
    title: "Open Project Folder…",
    icon: "folderOpen",
    menu: "File",
    async run() {
      try {
        const chosen = await bridge.invoke("project:pick-folder")
        if (chosen) await openProject(chosen.id)
      } catch (error) {
        notify(errText(error), "error")
      }
    },
  },
]
