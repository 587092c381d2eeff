/*
 * Keeps the list of files whose state could not be read and offers it as a waiting notice.
 * followLostStates fills it from the main process, lostStates filters out what was seen, and tell
 * shows the rest and then adds it to the seen ones.
 */
import { createSignal } from "solid-js"
import type { AppEvents } from "../../../main/ipc/channels"
import { bridge } from "../../host/bridge"
import type { Waiting } from "../commands/room"
import { ask } from "../ui/dialog/ask"

// Files of the app's own that it goes without: it stands in every page until the person has seen which.

type LostState = AppEvents["app:lost-states"][0][number]

const [lost, setLost] = createSignal<readonly LostState[]>([])
const [seen, setSeen] = createSignal<readonly LostState[]>([])

/**
 * The listener comes first, so that an event sent while the request is under way still arrives. A
 * failed request changes nothing.
 */
export function followLostStates(): void {
  bridge.on("app:lost-states", setLost)
  bridge.invoke("app:lost-states").then(setLost, () => {})
}

const isSeen = (state: LostState) => seen().some(({ path, why }) => path === state.path && why === state.why)

/**
 * Reads both signals on each call, so a caller that tracks it sees the notice go once seen has
 * grown.
 */
export function lostStates(): Waiting[] {
  const unseen = lost().filter((state) => !isSeen(state))
  return unseen.length > 0 ? [{ text: "Pelmor could not read some of its files", show: () => void tell(unseen) }] : []
}

async function tell(states: readonly LostState[]): Promise<void> {
  const isShown = await ask({
    title: "Pelmor could not read some of its files",
    body: "Your films and footage are untouched. What these files held, such as lists and layouts, may be missing.",
    list: states.map(({ path, why }) => `${path.split(/[\\/]/).at(-1)} ${why}`),
    confirm: "Show in Folder",
    cancel: "Close",
  })
  // Either button counts as having seen the list, so this runs before the answer is looked at.
  setSeen([...seen(), ...states])
  if (isShown) await bridge.invoke("app:show-lost-states")
}
