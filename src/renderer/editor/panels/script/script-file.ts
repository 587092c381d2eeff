import { type Accessor, createSignal, onCleanup, untrack } from "solid-js"
import { isRecord } from "../../../../shared/is-record"
import { SCRIPT_FILE } from "../../../../shared/narration/narration"
import type { EditorProject } from "../../project/editor-project"
import { askBeforeClosing } from "../../ui/dialog/closing"
import { createFileText } from "../../ui/file-text"
import { attempt, errText, notify } from "../../ui/toast"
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
  let { saved, base }: Omit<Draft, "body"> = { saved: "", base: null }
  let head = ""
  let timer: ReturnType<typeof setTimeout> | undefined
  const file = createFileText<ScriptView>({
    read: () => main.invoke("project:script", id),
    take,
    write,
    follow: () => load(),
  })
  /** Why the last save failed. It is tried again whenever something has changed, which is told only once. */
  const [failure, setFailure] = createSignal<string>()

  const isTyped = () => body() !== saved

  function put(next: string): void {
    setBody(next)
    kept.write(isTyped() ? { body: next, saved, base } : undefined)
  }

  function take(next: ScriptView, isAsked = false): void {
    if (isAsked) {
      saved = body()
      failed(undefined)
    }
    const isFirst = state() === undefined
    const draft = isFirst ? kept.read() : undefined
    if (draft) ({ saved, base } = draft)
    if (draft) setBody(draft.body)
    const onDisk = next.exists ? splitScript(next.text, next.bodyLine) : { head: "", body: "" }
    // An editor that replaces the file makes it vanish for a moment.
    if (next.exists) head = onDisk.head
    const restsOnIt = next.exists && (onDisk.body === saved || onDisk.body === body())
    if (!isTyped() || restsOnIt) {
      const typed = isTyped() && onDisk.body === saved ? body() : onDisk.body
      saved = onDisk.body
      base = next.exists ? next.text : null
      put(typed)
      file.setStale(false)
      if (draft && isTyped()) saveSoon()
    } else if (draft) file.setStale(true)
    setState(next)
  }

  async function load(): Promise<void> {
    if ((await read()) && failure() !== undefined && timer === undefined) void save(false, failure())
  }

  /** False while the file is being saved: it is read after that. */
  async function read(): Promise<boolean> {
    try {
      return await file.load()
    } catch (error) {
      notify(errText(error), "error")
      return true
    }
  }

  function failed(why: string | undefined): void {
    setFailure(why)
    if (why === undefined) unsaved.delete(id)
    else unsaved.set(id, why)
  }

  async function write(isForced: boolean): Promise<boolean | undefined> {
    if (!isForced && !isTyped()) return undefined
    const typed = body()
    const text = withBreaks(joinScript(head, typed), base)
    const answer = await (isForced
      ? main.invoke("project:script-write", id, { text })
      : main.invoke("project:script-write", id, { text }, base))
    if ("conflict" in answer) return false
    saved = typed
    base = text
    put(body())
    take(answer)
    return true
  }

  async function save(isForced = false, known?: string): Promise<boolean> {
    clearTimeout(timer)
    timer = undefined
    if (!isForced && !isTyped() && !file.isSaving()) {
      failed(undefined)
      // What was typed was taken back, and nothing is in the way of the newer file.
      if (file.isStale()) void load()
      return true
    }
    const isSaved = await file.save(isForced).then(
      (isSaved) => {
        failed(undefined)
        return isSaved !== false
      },
      (error) => {
        failed(errText(error))
        if (failure() !== known) notify(failure()!, "error")
        return false
      },
    )
    if (!isSaved && !file.isSaving()) void read()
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
    isStale: file.isStale,
    unsaved: () => (body() === saved ? undefined : failure()),
    load,
    save,
    async revert() {
      clearTimeout(timer)
      timer = undefined
      await attempt(file.revert)
    },
    dismiss: file.dismiss,
    async leave() {
      if (timer === undefined && !file.isStale()) return
      if ((await save()) || !file.isStale()) return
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
