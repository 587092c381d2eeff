/*
 * Keeps the list of troubled files that the main process reports and turns it into a waiting
 * notice. followFileTroubles fills the list, fileTroubles leaves out what was seen, and the notice
 * opens tell, which marks its entries as seen once the dialog is answered.
 */
import { createSignal } from "solid-js"
import type { AppEvents } from "../../../main/ipc/events"
import { bridge } from "../../host/bridge"
import type { Waiting } from "../commands/room"
import { ask } from "../ui/dialog/ask"

// Files of the app's own that it could not read or save: every page tells of them until the person has seen which.

type FileTrouble = AppEvents["app:file-troubles"][0][number]

const [troubles, setTroubles] = createSignal<readonly FileTrouble[]>([])
const [seen, setSeen] = createSignal<readonly FileTrouble[]>([])

/**
 * Listens before it asks, so that a change in between is not lost. If the request fails, the list
 * stays as it was.
 */
export function followFileTroubles(): void {
  bridge.on("app:file-troubles", setTroubles)
  bridge.invoke("app:file-troubles").then(setTroubles, () => {})
}

/**
 * Compared by content, since a new list brings new objects. The same path with another reason
 * counts as unseen.
 */
const isSeen = (trouble: FileTrouble) => seen().some(({ path, why }) => path === trouble.path && why === trouble.why)

export function fileTroubles(): Waiting[] {
  const unseen = troubles().filter((trouble) => !isSeen(trouble))
  return unseen.length > 0 ? [{ text: "Some of Pelmor's own files need a look", show: () => void tell(unseen) }] : []
}

async function tell(shown: readonly FileTrouble[]): Promise<void> {
  const isShown = await ask({
    title: "Some of Pelmor's own files need a look",
    body: "Your films and footage are untouched. What these files hold, such as lists, chats and layouts, may be missing or unsaved.",
    list: shown.map(({ path, why }) => `${path.split(/[\\/]/).at(-1)} ${why}`),
    confirm: "Show in Folder",
    cancel: "Close",
  })
  // Marks just what was listed: a trouble that came in while the dialog stood open is still told
  // of.
  setSeen([...seen(), ...shown])
  // There is a first entry, because fileTroubles calls tell only with a list that is not empty.
  if (isShown) await bridge.invoke("app:show-file-trouble", shown[0]!.path)
}
