import { createStore, reconcile } from "solid-js/store"
import type { Answered } from "../../../main/ipc/channels"
import { bridge } from "../../host/bridge"
import { errText } from "../ui/toast"

// The projects of this computer, as the window last heard of them: the page shows them at once and then reads them anew.

export type Listing = Answered<"project:list">
export type ProjectRow = Listing["projects"][number]

const [kept, keep] = createStore<{ listing?: Listing; failure?: string }>({})

export const listing = () => kept.listing
/** Why they could not be read. */
export const listFailure = () => kept.failure

let isReading = false
let isStale = false

/** Reads the list. What changes meanwhile is read once more, however often it changes. */
export async function refreshProjects(): Promise<void> {
  isStale = true
  if (isReading) return
  isReading = true
  while (isStale) {
    isStale = false
    try {
      const next = await bridge.invoke("project:list")
      // Each row stays the same object, so that only what changed is drawn anew.
      keep("listing", reconcile(next, { key: "id" }))
      keep("failure", undefined)
    } catch (error) {
      keep("failure", errText(error))
    }
  }
  isReading = false
}

/** The home folder is written as people know it. */
export function homePath(path: string, home: string | undefined): string {
  const own = home?.replace(/[/\\]+$/, "")
  if (!own || !path.startsWith(own) || !/^([/\\]|$)/.test(path.slice(own.length))) return path
  return `~${path.slice(own.length)}`
}
