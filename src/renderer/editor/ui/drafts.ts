import { createSignal } from "solid-js"

// What somebody has typed and not saved yet outlives the window: a reload, a crash, a power cut.

export interface Draft {
  text: string
  /** The saved text that it was typed over. */
  base: string
}

const KEY = "pelmor:draft:"

const PAUSE_MS = 400

const waiting = new Map<string, () => Draft>()
let timer: ReturnType<typeof setTimeout> | undefined

globalThis.addEventListener?.("pagehide", writeWaiting)

/** Keeps a draft once the typing pauses; the text of a long file isn't read with each key. */
export function keepDraft(key: string, read: () => Draft): void {
  waiting.set(key, read)
  clearTimeout(timer)
  timer = setTimeout(writeWaiting, PAUSE_MS)
}

export function keptDraft(key: string): Draft | undefined {
  try {
    return JSON.parse(localStorage.getItem(KEY + key) ?? "null") ?? undefined
  } catch {
    return undefined
  }
}

/** The rest of the keys of all drafts that begin so. */
export function draftsUnder(prefix: string): string[] {
  const begin = KEY + prefix
  return Object.keys(localStorage).flatMap((key) => (key.startsWith(begin) ? key.slice(begin.length) : []))
}

/** It was saved, or can go. */
export function dropDraft(key: string): void {
  waiting.delete(key)
  localStorage.removeItem(KEY + key)
}

function writeWaiting(): void {
  for (const [key, read] of waiting) {
    try {
      localStorage.setItem(KEY + key, JSON.stringify(read()))
    } catch {
      // It takes more than the browser keeps. It can still be saved.
    }
  }
  waiting.clear()
}

/** What a person types over a text that agents write, too. */
export function createFileDraft(key: string, stored: () => string) {
  const [draft, setDraft] = createSignal(keptDraft(key))
  const [isSaving, setSaving] = createSignal(false)
  let saving = Promise.resolve()
  const text = () => draft()?.text ?? stored()
  const isDirty = () => draft() !== undefined && draft()!.text !== stored()

  function keep(typed: Draft): void {
    setDraft(typed)
    keepDraft(key, () => typed)
  }

  function drop(): void {
    setDraft(undefined)
    dropDraft(key)
  }

  /** What is typed meanwhile is typed over the text that is stored then. */
  async function store(write: (text: string) => Promise<boolean>): Promise<void> {
    const sent = text()
    setSaving(true)
    try {
      if (!(await write(sent))) return
      if (text() === sent) drop()
      else keep({ text: text(), base: stored() })
    } finally {
      setSaving(false)
    }
  }

  return {
    text,
    isDirty,
    isSaving,
    /** `write` stores the text, and tells whether it did. */
    save(write: (text: string) => Promise<boolean>): Promise<void> {
      const storing = store(write)
      saving = storing.catch(() => {})
      return storing
    },
    /** Whether something would be lost now. Where it is being saved, it first waits for that. */
    async isUnsaved(): Promise<boolean> {
      await saving
      return isDirty()
    },
    /** The text that the typing began with. */
    base: () => draft()?.base ?? stored(),
    /** The stored text is another one than when the typing began. */
    isOutdated: () => isDirty() && draft()!.base !== stored(),
    type: (text: string): void => keep({ text, base: draft()?.base ?? stored() }),
    drop,
  }
}

export type FileDraft = ReturnType<typeof createFileDraft>
