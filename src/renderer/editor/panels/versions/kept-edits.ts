/*
 * Tells a person when edits in the open project were written over or can no longer be undone, with
 * a button that leads to the Versions panel. KeptEditsNotice draws nothing: it listens while
 * mounted, and sentence() words the event.
 */
import { onCleanup } from "solid-js"
import type { AppEvents } from "../../../../main/ipc/events"
import { bridge } from "../../../host/bridge"
import { currentProject } from "../../commands/command"
import { showPanel } from "../../layout/shell"
import { project } from "../../project/route"
import { notifyUntilSeen } from "../../ui/toast"

type KeptEdits = AppEvents["project:edits-kept"][1]

/** Leads to what a person had made of the film before another program wrote over it. */
export function KeptEditsNotice() {
  const stop = bridge.on("project:edits-kept", (id, edits) => {
    if (project()?.id !== id) return
    // A function, so that the current project can be compared again later, when it may be another.
    const isHere = () => currentProject()?.id === id
    notifyUntilSeen(sentence(edits), { label: "Show Versions", isHere, go: () => showPanel("left", "versions") })
  })
  onCleanup(stop)
  return null
}

function sentence({ files, agent = "Another program", whose, isLost }: KeptEdits): string {
  const [file, ...more] = files
  // With three files, "a.ts" being the first, this reads "a.ts and 2 more".
  const where = more.length > 0 ? `${file} and ${more.length} more` : file
  const what = isLost
    ? `wrote over ${whose ? `${whose}'s` : "your"} edits in ${where}`
    : `changed ${where}, so your steps before that can't be undone`
  return `${agent} ${what}. The film as ${whose ? "it was before" : "you had left it"} is kept as a version.`
}
