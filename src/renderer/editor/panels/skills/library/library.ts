import { createMemo, createSignal, onCleanup } from "solid-js"
import type { Answered } from "../../../../../main/ipc/channels"
import { bridge } from "../../../../host/bridge"
import { attempt, notify } from "../../../ui/toast"
import { filterLibrary, type LibraryEntry } from "./cards"

export type LibraryView = Answered<"skill-library:view">
export type Library = ReturnType<typeof createLibrary>

/** What was read longer ago is read anew. */
const FRESH_MS = 10 * 60_000

interface LibraryProps {
  /** Names of the skills that the open project follows. */
  used: readonly string[]
  setUsed: (name: string, isOn: boolean) => void
}

/** The published skills, as the person looks through and installs them. */
export function createLibrary(props: LibraryProps) {
  const [view, setView] = createSignal<LibraryView>()
  const [query, setQuery] = createSignal("")
  /** The skill whose page shows. */
  const [opened, setOpened] = createSignal<string>()
  onCleanup(bridge.on("skill-library:changed", setView))

  /** Each percent of a download is told. A card that says what it said before stays as it is under the pointer. */
  const entries = createMemo<readonly LibraryEntry[]>((last) => {
    const known = new Map(last.map((entry) => [JSON.stringify(entry), entry]))
    return filterLibrary(view()?.skills ?? [], query()).map((entry) => known.get(JSON.stringify(entry)) ?? entry)
  }, [])

  const refresh = () => attempt(async () => setView(await bridge.invoke("skill-library:check")))

  return {
    view,
    query,
    search(typed: string): void {
      setQuery(typed)
      setOpened(undefined)
    },
    opened: () => view()?.skills.find(({ name }) => name === opened()),
    open: (name: string | undefined) => void setOpened(name),
    entries,
    /** Skills on this machine that the library has no more. */
    orphans: () => (query().trim() ? [] : (view()?.orphans ?? [])),
    isChecking: () => view()?.status === "checking",
    isUsed: (name: string) => props.used.includes(name),
    use: (name: string, isOn: boolean) => props.setUsed(name, isOn),
    refresh,
    async load(): Promise<void> {
      const last = await bridge.invoke("skill-library:view").catch(() => undefined)
      if (last) setView(last)
      if (!last?.checkedAt || Date.now() - last.checkedAt > FRESH_MS) void refresh()
    },
    install: ({ name, title }: LibraryEntry) =>
      attempt(async () => {
        setView(await bridge.invoke("skill-library:install", name))
        notify(`${title} is installed. Every agent can use it now; turn it on for a project with Use in This Project.`)
      }),
    remove: (name: string) =>
      attempt(async () => {
        setView(await bridge.invoke("skill-library:remove", name))
        if (props.used.includes(name)) props.setUsed(name, false)
      }),
  }
}
