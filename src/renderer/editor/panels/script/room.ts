/*
 * Puts the script panel into the left dock, and has one notice waiting while the open project's
 * script reports a misfit.
 */
import type { Room } from "../../commands/room"
import { showPanel } from "../../layout/shell"
import { project, setRoute } from "../../project/route"
import { scriptOf } from "./script"
import { ScriptPanel } from "./script-panel"

export const SCRIPT: Room = {
  waiting() {
    const open = project()
    if (!open || !scriptOf(open).misfit()) return []
    const show = () => {
      // `open` was taken when the notice was made, so a later click leads back to that project.
      setRoute({ name: "project", id: open.id })
      showPanel("left", "script")
    }
    return [{ text: "The cut no longer fits the narration", show }]
  },
  panel: {
    dock: "left",
    id: "script",
    title: "Script",
    words: "narration voice-over read",
    icon: "script",
    command: "view.script",
    view: ScriptPanel,
    isApart: true,
    isWanted: (project) => scriptOf(project).isThere(),
  },
}
