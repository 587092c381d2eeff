import { createSignal } from "solid-js"
import type { Answered } from "../../../main/ipc/channels"
import { bridge } from "../../host/bridge"
import { steady } from "../project/library/steady-listing"
import { errText } from "../ui/toast"

// The projects of this computer, as the window last heard of them: the page shows them at once and then reads them anew.

export type Listing = Answered<"project:list">
export type ProjectRow = Listing["projects"][number]

const [listing, setListing] = createSignal<Listing>()
/** Why they could not be read. */
const [listFailure, setListFailure] = createSignal<string>()

export { listFailure, listing }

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
      const { projects = [], examples = [] } = listing() ?? {}
      setListing({
        ...next,
        projects: steady(projects, next.projects, ({ id }) => id),
        examples: steady(examples, next.examples, ({ slug }) => slug),
      })
      setListFailure(undefined)
    } catch (error) {
      setListFailure(errText(error))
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
