import { type Accessor, createMemo, createSignal, onCleanup } from "solid-js"
import { perProject } from "./per-project"

export interface ProjectFiles {
  listing: Accessor<{ files: string[]; truncated: boolean }>
  /** By a path relative to the project's folder. */
  has(path: string): boolean
}

/** What lies in the project's folder, as that changes. */
export const projectFiles = perProject(({ id, main }): ProjectFiles => {
  const [listing, setListing] = createSignal<{ files: string[]; truncated: boolean }>({ files: [], truncated: false })
  const names = createMemo(() => new Set(listing().files))

  async function read(): Promise<void> {
    const answer = await main.invoke("project:files", id).catch(() => undefined)
    if (answer) setListing(answer)
  }
  void read()
  onCleanup(main.on("project:files-changed", (project) => project === id && void read()))
  return { listing, has: (path) => names().has(path) }
})
