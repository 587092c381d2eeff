import type { Room } from "../../commands/room"
import { scriptOf } from "./script"
import { ScriptPanel } from "./script-panel"

export const SCRIPT: Room = {
  panel: {
    dock: "left",
    id: "script",
    title: "Script",
    icon: "script",
    command: "view.script",
    view: ScriptPanel,
    isApart: true,
    isWanted: (project) => scriptOf(project).isThere(),
  },
}
