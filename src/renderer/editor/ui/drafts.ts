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
