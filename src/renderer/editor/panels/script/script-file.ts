import { type Accessor, createSignal, onCleanup, untrack } from "solid-js"
import { isRecord } from "../../../../shared/is-record"
import { SCRIPT_FILE } from "../../../../shared/narration/narration"
import type { EditorProject } from "../../project/editor-project"
import { createFileTurns } from "../../project/file-turns"
import { askBeforeClosing } from "../../ui/dialog/closing"
import { errText, notify } from "../../ui/toast"
import type { ScriptView } from "./narration-time"

const SAVE_DELAY_MS = 500

/**
 * The words of the script as a person types them, and as they are on disk. They are saved by themselves, and never over
 * somebody else's. What is not on disk yet outlives the panel, the project and the window.
 */
export interface ScriptFile {
  /** What main says of the script; nothing until it has been read. */
  state: Accessor<ScriptView | undefined>
  /** There is a script, or at least words for one. */
  exists: Accessor<boolean>
  /** The body: the front matter stays as it was written. */
  body: Accessor<string>
  type(body: string): void
  /** What main says of the script is about these very words. */
  isCurrent(): boolean
  /** A save was refused, since the file has changed on disk. */
  isStale: Accessor<boolean>
  /** Why the words aren't on disk, until they are. */
  unsaved: Accessor<string | undefined>
  /** Reads the file anew. */
  load(): Promise<void>
  /** Writes the words, `isForced` over whatever the file holds; false when that failed, and the person was told. */
  save(isForced?: boolean): Promise<boolean>
  /** Takes what is on disk in place of what was typed. */
  revert(): Promise<void>
  /** Leaves a refused save at that. */
  dismiss(): void
  /** For when nobody sees a refusal any more: saves at once what waits. */
  leave(): Promise<void>
  /** Makes an empty script, or finds one that was just made by somebody else. */
  start(): Promise<void>
}

/** Words that are not on disk, and the file that they were typed into. */
interface Draft {
  body: string
  /** The body as it was last loaded or saved. */
  saved: string
  /** The whole file as it was; null for none. */
  base: string | null
}

/** Why the words of a script are only here, by their project. A disk that is full takes no copy of them either. */
const unsaved = new Map<string, string>()

askBeforeClosing(() => {
  if (unsaved.size === 0) return undefined
  const body = `What was typed last in ${SCRIPT_FILE} may be lost. ${[...new Set(unsaved.values())].join(" ")}`
  return { title: "Close without saving?", body, confirm: "Close Anyway", danger: true }
})

export function createScriptFile({ id, main }: Pick<EditorProject, "id" | "main">): ScriptFile {
  const kept = storedDraft(`pelmor:script:${id}`)
  const [state, setState] = createSignal<ScriptView>()
  const [body, setBody] = createSignal("")
  const [isStale, setStale] = createSignal(false)
  let { saved, base }: Omit<Draft, "body"> = { saved: "", base: null }
  let head = ""
  let timer: ReturnType<typeof setTimeout> | undefined
  const turns = createFileTurns(() => load())
  /** Why the last save failed. It is tried again whenever something has changed, which is told only once. */
  const [failure, setFailure] = createSignal<string>()

  const isTyped = () => body() !== saved

  function put(next: string): void {
    setBody(next)
    kept.write(isTyped() ? { body: next, saved, base } : undefined)
  }

  function take(next: ScriptView): void {
    const isFirst = state() === undefined
    const draft = isFirst ? kept.read() : undefined
    if (draft) ({ saved, base } = draft)
    if (draft) setBody(draft.body)
    const file = next.exists ? splitScript(next.text, next.bodyLine) : { head: "", body: "" }
    // An editor that replaces the file makes it vanish for a moment.
    if (next.exists) head = file.head
    const restsOnIt = next.exists && (file.body === saved || file.body === body())
    if (!isTyped() || restsOnIt) {
      const typed = isTyped() && file.body === saved ? body() : file.body
      saved = file.body
      base = next.exists ? next.text : null
      put(typed)
      setStale(false)
      if (draft && isTyped()) saveSoon()
    } else if (draft) setStale(true)
    setState(next)
  }

  async function load(): Promise<void> {
    if (turns.followsLater()) return
    await read()
    if (failure() !== undefined && timer === undefined) void save(false, failure())
  }

  async function read(): Promise<void> {
    try {
      const next = await turns.read(() => main.invoke("project:script", id))
      if (next) take(next)
    } catch (error) {
      notify(errText(error), "error")
    }
  }

  function failed(why: string | undefined): void {
    setFailure(why)
    if (why === undefined) unsaved.delete(id)
    else unsaved.set(id, why)
  }

  async function write(isForced: boolean, known?: string): Promise<boolean> {
    if (!isForced && !isTyped()) return true
    const typed = body()
    const text = withBreaks(joinScript(head, typed), base)
    try {
      const answer = await (isForced
        ? main.invoke("project:script-write", id, { text })
        : main.invoke("project:script-write", id, { text }, base))
      failed(undefined)
      if ("conflict" in answer) {
        setStale(true)
        return false
      }
      saved = typed
      base = text
      put(body())
      setStale(false)
      take(answer)
      return true
    } catch (error) {
      failed(errText(error))
      if (failure() !== known) notify(failure()!, "error")
      return false
    }
  }

  async function save(isForced = false, known?: string): Promise<boolean> {
    clearTimeout(timer)
    timer = undefined
    if (!isForced && !isTyped() && !turns.isSaving()) {
      failed(undefined)
      // What was typed was taken back, and nothing is in the way of the newer file.
      if (isStale()) void load()
      return true
    }
    const isSaved = await turns.save(() => write(isForced, known))
    if (!isSaved && !turns.isSaving()) void read()
    return isSaved
  }

  function saveSoon(): void {
    clearTimeout(timer)
    timer = setTimeout(() => void save(), SAVE_DELAY_MS)
  }

  onCleanup(() => timer !== undefined && void save())

  return {
    state,
    exists: () => state()?.exists === true || body() !== "",
    body,
    type(next) {
      if (next === body()) return
      put(next)
      saveSoon()
    },
    isCurrent() {
      const { exists, text = "", bodyLine = 0 } = state() ?? {}
      return exists === true && splitScript(text, bodyLine).body === untrack(body)
    },
    isStale,
    unsaved: () => (body() === saved ? undefined : failure()),
    load,
    save,
    async revert() {
      clearTimeout(timer)
      timer = undefined
      turns.dropReads()
      try {
        const next = await main.invoke("project:script", id)
        saved = body()
        setStale(false)
        failed(undefined)
        take(next)
      } catch (error) {
        notify(errText(error), "error")
      }
    },
    dismiss: () => void setStale(false),
    async leave() {
      if (timer === undefined && !isStale()) return
      if ((await save()) || !isStale()) return
      notify(`Your changes to ${SCRIPT_FILE} were not saved: the file changed on disk.`, "error")
    },
    async start() {
      try {
        const answer = await main.invoke("project:script-write", id, { text: "" }, null)
        if ("conflict" in answer) await load()
        else take(answer)
      } catch (error) {
        notify(errText(error), "error")
      }
    },
  }
}

/** The front matter and the rest, with plain line breaks. */
export function splitScript(text: string, bodyLine: number): { head: string; body: string } {
  const lines = text.split(/\r\n?|\n/)
  return { head: lines.slice(0, bodyLine).join("\n"), body: lines.slice(bodyLine).join("\n") }
}

export const joinScript = (head: string, body: string) => (head ? `${head}\n${body}` : body)

/** The line breaks of a file stay as they are. */
const withBreaks = (text: string, base: string | null) =>
  base?.includes("\r\n") ? text.replaceAll("\n", "\r\n") : text

function storedDraft(key: string) {
  return {
    read(): Draft | undefined {
      try {
        const draft: unknown = JSON.parse(localStorage.getItem(key) ?? "null")
        return isRecord(draft) && typeof draft.body === "string" ? (draft as unknown as Draft) : undefined
      } catch {
        return undefined
      }
    },
    write(draft: Draft | undefined): void {
      try {
        if (draft) localStorage.setItem(key, JSON.stringify(draft))
        else localStorage.removeItem(key)
      } catch {}
    },
  }
}
