// The text of a file that somebody edits here while agents and other programs write the file, too. What is typed stays
// until it is saved or given up, and never replaces what others wrote unless the person says so.

import { createSignal } from "solid-js"
import { dropDraft, keepDraft, keptDraft } from "./drafts"

interface FileTextUses<Source> {
  read(): Promise<Source>
  /** Shows what the file holds now, `isAsked` in place of what was typed. */
  take(source: Source, isAsked: boolean): void
  /**
   * Writes what was typed, `isForced` over whatever the file holds. True once it is written, false where the file has
   * changed, and nothing where nothing was to be written.
   */
  write(isForced: boolean): Promise<boolean | undefined>
  /** Takes up what has changed in the file during a save. */
  follow(): unknown
}

export function createFileText<Source>({ read, take, write, follow }: FileTextUses<Source>) {
  const [isStale, setStale] = createSignal(false)
  const [saving, setSaving] = createSignal(0)
  let reads = 0
  let saves: Promise<unknown> = Promise.resolve()
  let isBehind = false

  return {
    /** A save was refused, since the file has changed on disk. */
    isStale,
    setStale,
    /** Leaves a refused save at that. */
    dismiss: () => void setStale(false),
    isSaving: () => saving() > 0,
    /** Settles when nothing is being saved any more. */
    saved: () => saves,

    /** Reads the file, unless a newer read or a save overtakes it. While it is being saved it is followed later: false. */
    async load(): Promise<boolean> {
      isBehind = saving() > 0
      if (isBehind) return false
      const turn = ++reads
      const source = await read()
      if (turn === reads) take(source, false)
      return true
    },

    /** Each save waits for the one before: it would meet that as somebody else's. */
    async save(isForced = false): Promise<boolean | undefined> {
      setSaving((count) => count + 1)
      reads++
      const writing = saves.then(async () => {
        const isSaved = await write(isForced)
        if (isSaved !== undefined) setStale(!isSaved)
        return isSaved
      })
      saves = writing.catch(() => {})
      try {
        return await writing
      } finally {
        setSaving((count) => count - 1)
        if (saving() === 0 && isBehind) follow()
      }
    },

    /** Takes what is on disk in place of what was typed. */
    async revert(): Promise<void> {
      reads++
      const source = await read()
      take(source, true)
      setStale(false)
    },
  }
}

interface TypedTextUses<Source> extends Pick<FileTextUses<Source>, "read"> {
  /** Names what is typed, which outlives the window. */
  key: string
  /** The text of the file, as far as is known. */
  stored(): string
  take(source: Source): void
  /** Without a base it writes over whatever the file holds. Gives nothing where the person thought better of it. */
  write(text: string, base?: string): Promise<Source | { conflict: string } | undefined>
}

/** A text in a plain field, which is saved when the person says so. */
export function createTypedText<Source extends object>({ key, stored, read, take, write }: TypedTextUses<Source>) {
  const [draft, setDraft] = createSignal(keptDraft(key))
  const text = () => draft()?.text ?? stored()
  const base = () => draft()?.base ?? stored()
  const isDirty = () => draft() !== undefined && draft()!.text !== stored()

  function type(text: string, over = base()): void {
    const typed = { text, base: over }
    setDraft(typed)
    keepDraft(key, () => typed)
  }

  function drop(): void {
    setDraft(undefined)
    dropDraft(key)
    file.dismiss()
  }

  const file = createFileText<Source>({
    read,
    take(source, isAsked) {
      if (isAsked) drop()
      take(source)
    },
    async write(isForced) {
      const sent = text()
      const answer = await write(sent, isForced ? undefined : base())
      if (!answer) return undefined
      if ("conflict" in answer) return false
      take(answer as Source)
      // What was typed meanwhile is typed over the text that is stored now.
      if (text() === sent) drop()
      else type(text(), stored())
      return true
    },
    follow: (): unknown => file.load().catch(() => {}),
  })

  return {
    ...file,
    text,
    isDirty,
    /** The stored text is another one than when the typing began. */
    isOutdated: () => isDirty() && base() !== stored(),
    type: (text: string) => type(text),
    /** Gives up what was typed. */
    drop,
    save: async (isForced = false) => (isDirty() && !file.isSaving() ? file.save(isForced) : undefined),
    /** Whether something would be lost now. Where it is being saved, it first waits for that. */
    async isUnsaved(): Promise<boolean> {
      await file.saved()
      return isDirty()
    },
  }
}
