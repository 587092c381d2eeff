/*
 * Collects what holds up an export or a publish, each as a text and a function that leads to the
 * place to deal with it. The list is built anew from current state on each call: the open
 * project's form, the account and its publish jobs.
 */
import { bridge } from "../../host/bridge"
import type { Waiting } from "../commands/room"
import { showExport } from "../layout/shell"
import { project, setRoute } from "../project/route"
import { setDestination } from "./destination"
import { fileName } from "./file-path"
import { openedExportForm } from "./form/export-form"
import { failedPublishes, publishing } from "./publish/account/accounts"

/** What exporting can't go on without: an answer about a file, a sign-in, and somebody who looks after a failed publish. */
export const waitingExports = (): Waiting[] => [...waitingFile(), ...waitingAccount(), ...waitingPublishes()]

/**
 * Gives one entry at most. A file that is already there goes before missing media, so the second
 * shows once the first is settled.
 */
function waitingFile(): Waiting[] {
  const open = project()
  const scene = open?.picture.scene()?.id
  if (!open || scene === undefined) return []
  const form = openedExportForm(open, scene)
  const found = form?.clash()
  const text = found ? `${fileName(found.path)} is there already` : form?.offlineAsked() && "The export misses media"
  if (!text) return []
  const show = () => {
    setRoute({ name: "project", id: open.id })
    setDestination("file")
    showExport()
  }
  return [{ text, show }]
}

function waitingAccount(): Waiting[] {
  const { connecting, error } = publishing(bridge).state() ?? {}
  // Of the account's errors, only one that a new connection would solve is listed.
  const isEnded = error?.help === "reconnect"
  if (!connecting && !isEnded) return []
  const text = connecting ? "YouTube waits for you to sign in" : "YouTube has to be connected again"
  return [{ text, show: () => void setRoute({ name: "settings", section: "Connected Accounts" }) }]
}

/** Whoever pressed Publish and went on elsewhere would count on the video. */
function waitingPublishes(): Waiting[] {
  // Each entry leads to the project its job came from, which need not be the open one.
  return failedPublishes(publishing(bridge).jobs()).map(({ title, projectId }) => ({
    text: `"${title}" could not be published`,
    show() {
      setRoute({ name: "project", id: projectId })
      setDestination("youtube")
      showExport()
    },
  }))
}
