import { type Accessor, createSignal } from "solid-js"
import { isRecord } from "../../../../../shared/is-record"
import { mediaUrl } from "../../../../host/media-url"
import type { EditorProject } from "../../../project/editor-project"
import { dropDraft, keepDraft, keptDraft } from "../../../ui/drafts"
import { createFileText } from "../../../ui/file-text"
import { attempt, errText, notify } from "../../../ui/toast"
import { type FileView, fileView, formatBytes } from "../file-kinds"
import type { TextView } from "./text-view"

/** Larger texts would make the editor crawl. */
const MAX_TEXT_BYTES = 10 * 1024 * 1024

export type Opened =
  | { kind: "text"; view: TextView }
  | { kind: "image" | "video" | "audio"; url: string; size: number }
  | { kind: "note"; text: string }

/**
 * A file of the project as a person edits it. It outlives its view: Program may show in between, and unsaved text waits
 * until somebody saves it or says that it can go.
 */
export interface CodeFile {
  path: string
  /** How people read the path. */
  label: string
  /** Nothing until it has been read. */
  opened: Accessor<Opened | undefined>
  isDirty: Accessor<boolean>
  /** A save was refused, since the file has changed on disk. */
  isStale: Accessor<boolean>
  /** It belongs to the app or to the library of skills. */
  isReadOnly: Accessor<boolean>
  /** Writes the text, `isForced` over whatever the file holds. */
  save(isForced?: boolean): Promise<void>
  /** Takes the file's text in place of what was typed. */
  revert(): Promise<void>
  /** Leaves a refused save at that. */
  dismiss(): void
  /** Follows the file on disk, until the operation that it gives is called. */
  show(): () => void
  destroy(): void
}

/** Names the unsaved text of a file. */
export const draftKey = (project: string, path: string) => `${project}/${path}`

export function createCodeFile(project: Pick<EditorProject, "id" | "main">, path: string): CodeFile {
  const { id, main } = project
  const draft = draftKey(id, path)
  const [opened, setOpened] = createSignal<Opened>()
  const [isDirty, setDirty] = createSignal(false)
  const [isReadOnly, setReadOnly] = createSignal(false)
  /** The file has changed under a text that isn't saved. */
  let isBehind = false

  const file = createFileText<FileSource>({
    read: () => readSource(project, path, fileView(path)),
    take,
    write,
    follow: () => follow(),
  })

  const textView = () => {
    const shown = opened()
    return shown?.kind === "text" ? shown.view : undefined
  }

  function followText(): void {
    const view = textView()
    const isSaved = view?.isSaved() ?? true
    setDirty(!isSaved)
    if (isSaved) dropDraft(draft)
    else keepDraft(draft, () => ({ text: view!.text(), base: view!.saved }))
    if (isSaved && isBehind) void follow()
  }

  async function open(): Promise<void> {
    const view = fileView(path)
    const source = await readSource(project, path, view).catch((error): FileSource => {
      notify(errText(error), "error")
      return { kind: "note", text: "This file could not be opened." }
    })
    if (source.kind !== "text") {
      setOpened(source)
      return
    }
    setReadOnly(source.isReadOnly === true)
    const { TextView } = await import("./text-view")
    const kept = keptDraft(draft)
    const lang = view.kind === "text" ? view.lang : "plain"
    const text = new TextView(kept?.base ?? source.text, lang, followText)
    text.setReadOnly(isReadOnly())
    setOpened({ kind: "text", view: text })
    if (!kept) return
    text.type(kept.text)
    void follow()
  }

  /** What can't be read now shows as it was. */
  async function follow(): Promise<void> {
    const shown = opened()
    if (shown && shown.kind !== "note") await file.load().catch(() => {})
  }

  function take(source: FileSource, isAsked: boolean): void {
    const shown = opened()
    if (!shown || shown.kind === "note") return
    if (shown.kind !== "text") {
      if (source.kind === shown.kind && source.url !== shown.url) setOpened(source)
      return
    }
    if (source.kind !== "text") return
    const { view } = shown
    isBehind = false
    setReadOnly(source.isReadOnly === true)
    view.setReadOnly(isReadOnly())
    if (isAsked) {
      view.load(source.text, { isUndoable: true })
      followText()
    } else if (source.text === view.saved) return
    else if (isDirty()) isBehind = !view.takeIds(source.text)
    else view.load(source.text)
  }

  async function write(isForced: boolean): Promise<boolean | undefined> {
    const view = textView()
    if (!view) return undefined
    const text = view.text()
    const answer = await writeSource(project, path, text, isForced ? undefined : view.saved)
    if (isRecord(answer) && "conflict" in answer) return false
    view.noteSaved(text)
    followText()
    return true
  }

  const opening = open()
  return {
    path,
    label: inSkill(path)?.join(" › ") ?? path,
    opened,
    isDirty,
    isStale: file.isStale,
    isReadOnly,
    async save(isForced) {
      if (textView() && !isReadOnly()) await attempt(() => file.save(isForced))
    },
    revert: async () => void (await attempt(file.revert)),
    dismiss: file.dismiss,
    show() {
      const isOurs = (project: string) => project === id && void follow()
      const stops = inSkill(path)
        ? [main.on("project:skills-changed", isOurs), main.on("skills:changed", () => void follow())]
        : [main.on("project:changed", isOurs), main.on("project:files-changed", isOurs)]
      void follow()
      return () => {
        for (const stop of stops) stop()
        textView()?.hide()
      }
    },
    destroy: () => void opening.then(() => textView()?.destroy()),
  }
}

const BINARY = { kind: "note", text: "This file is binary and cannot be shown in the editor." } as const

/** The skill and the file in it, for the address of one. */
function inSkill(path: string): [skill: string, file: string] | undefined {
  const [, skill, file] = /^skill:([^/]+)\/(.+)$/.exec(path) ?? []
  return skill && file ? [skill, file] : undefined
}

type FileSource = { kind: "text"; text: string; isReadOnly?: boolean } | Exclude<Opened, { kind: "text" }>

/** What is in the file, or why it doesn't show. */
async function readSource(
  { id, main }: Pick<EditorProject, "id" | "main">,
  path: string,
  view: FileView,
): Promise<FileSource> {
  const skill = inSkill(path)
  if (skill && view.kind !== "binary") {
    const { text, readOnly } = await main.invoke("skills:file", id, ...skill)
    return { kind: "text", text, isReadOnly: readOnly }
  }
  if (skill) return BINARY
  const { path: file, size, mtime, binary } = await main.invoke("project:file-info", id, path)
  if (view.kind !== "text" && view.kind !== "binary") {
    return { kind: view.kind, url: mediaUrl(file, String(mtime)), size }
  }
  if (view.kind === "binary" || binary) {
    return BINARY
  }
  if (size > MAX_TEXT_BYTES) {
    return { kind: "note", text: `This file is too large to open in the editor (${formatBytes(size)}).` }
  }
  return { kind: "text", text: await main.invoke("project:read-file", id, path) }
}

/** Without an expected text it writes over whatever the file holds. */
async function writeSource(
  { id, main }: Pick<EditorProject, "id" | "main">,
  path: string,
  text: string,
  expected?: string,
): Promise<unknown> {
  const skill = inSkill(path)
  if (!skill) return main.invoke("project:write-file", id, path, text, expected ?? null)
  const order = [id, ...skill, text] as const
  return expected === undefined
    ? main.invoke("skills:write", ...order)
    : main.invoke("skills:write", ...order, expected)
}
