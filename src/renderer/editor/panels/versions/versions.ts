import { createSignal, onCleanup } from "solid-js"
import type { Answered } from "../../../../main/ipc/channels"
import type { EditorProject } from "../../project/editor-project"
import { errText, notify } from "../../ui/toast"

export type VersionsView = NonNullable<Answered<"project:versions">>
export type Version = VersionsView["versions"][number]

export type Versions = ReturnType<typeof createVersions>

const SHOWN_AT_ONCE = 200

/** The project's versions on its current branch, as the panel lists them and moves through them. */
export function createVersions({ id, main, build }: Pick<EditorProject, "id" | "main" | "build">) {
  const [view, setView] = createSignal<VersionsView | null>(null)
  let most = SHOWN_AT_ONCE
  /** Why they can't be read. */
  const [problem, setProblem] = createSignal<string | null>(null)
  /** Whether the project has changed since its current version, so that it can be gone back to. */
  const [isEdited, setEdited] = createSignal(false)
  /** What is being done to them, in words; nothing else can be done meanwhile. */
  const [busy, setBusy] = createSignal<string | null>(null)
  /** The version whose files show. */
  const [open, setOpen] = createSignal<string | null>(null)
  /** The files that each version changed; none while they are being read. */
  const [changes, setChanges] = createSignal<Record<string, readonly string[] | undefined>>({})

  async function compare(): Promise<void> {
    setEdited(await main.invoke("project:version-edited", id).catch(() => false))
  }

  async function read(): Promise<void> {
    void compare()
    try {
      setView(await main.invoke("project:versions", id, most))
    } catch (error) {
      setView(null)
      setProblem(errText(error))
    }
  }
  void read()
  onCleanup(build.onMounted(() => void compare()))
  onCleanup(main.on("project:versions-changed", (project) => project === id && void read()))

  /** Tells whether it worked. */
  async function act(doing: string, action: () => Promise<object | null>, done: string): Promise<boolean> {
    setBusy(doing)
    try {
      const answer = await action()
      // A version that had to leave something out says so.
      if (answer && "note" in answer) notify(`${done} ${answer.note}`, "error")
      else notify(done)
      return true
    } catch (error) {
      notify(errText(error), "error")
      return false
    } finally {
      setBusy(null)
      void read()
    }
  }

  return {
    view,
    problem,
    isEdited,
    busy,
    open,
    changes,
    showOlder: () => {
      most += SHOWN_AT_ONCE
      return read()
    },
    save: (title: string) =>
      act(
        "Saving the version…",
        () => main.invoke("project:version-save", id, title || "Saved version"),
        "Version saved.",
      ),
    branch: (name: string) =>
      act(
        "Starting the branch…",
        () => main.invoke("project:version-branch", id, name),
        `Now on branch ${name.replace(/\s+/g, "-")}.`,
      ),
    switchTo: (branch: string) =>
      act(
        `Switching to ${branch}…`,
        () => main.invoke("project:version-switch", id, branch),
        `Now on branch ${branch}.`,
      ),
    restore: (version: Version) =>
      act(
        `Going back to "${version.title}"…`,
        () => main.invoke("project:version-restore", id, version.id),
        `Back to "${version.title}". The version before is kept.`,
      ),
    async toggle(version: string): Promise<void> {
      setOpen((shown) => (shown === version ? null : version))
      if (version in changes()) return
      setChanges((known) => ({ ...known, [version]: undefined }))
      const files = await main.invoke("project:version-changes", id, version).catch(() => [])
      setChanges((known) => ({ ...known, [version]: files }))
    },
  }
}
