import { type Accessor, createSignal } from "solid-js"
import { DEFAULT_YOUTUBE_DRAFT, type YouTubeDraft } from "../../../../../shared/publish/draft"
import type { Main } from "../../../project/main"
import { errText } from "../../../ui/toast"

const SAVE_AFTER_MS = 400

/** What a video is published with, as it is typed. It lies in the project, where agents fill it in, too. */
export interface KeptDraft {
  /** Before that, letters would be typed over what the project keeps. */
  isRead: Accessor<boolean>
  draft: Accessor<YouTubeDraft>
  /** An agent filled it in, and nobody changed it since. */
  isSuggested: Accessor<boolean>
  change(patch: Partial<YouTubeDraft>): void
  save(): Promise<void>
}

interface DraftParts {
  id: string
  main: Main
  scene: string
  /** What it says until somebody has written one. */
  first(): Promise<YouTubeDraft>
  /** Hears which fields got another text; all that was wrong before may be right now. */
  onChange(fields: readonly string[]): void
  /** Shows the thumbnail that it names. */
  showThumbnail(): Promise<void>
  fail(sentence: string): void
}

export function createKeptDraft({ id, main, scene, first, onChange, showThumbnail, fail }: DraftParts) {
  const [isRead, setRead] = createSignal(false)
  const [draft, setDraft] = createSignal<YouTubeDraft>(DEFAULT_YOUTUBE_DRAFT)
  const [isSuggested, setSuggested] = createSignal(false)
  let saving: ReturnType<typeof setTimeout> | undefined
  /** Reads and saves, one after another. */
  let saved = Promise.resolve()
  let stored = DEFAULT_YOUTUBE_DRAFT

  async function read(isFromAgent: boolean): Promise<void> {
    try {
      const now = (await main.invoke("publish:draft", id, scene)) ?? (await first())
      // What an agent just wrote wins over letters that were not saved yet. In all other fields they stay.
      const typed = typedBeside(draft(), stored, now)
      stored = now
      setDraft({ ...now, ...typed })
      if (Object.keys(typed).length > 0) saveSoon()
      setRead(true)
      setSuggested(isFromAgent)
      await showThumbnail()
    } catch (failure) {
      fail(`Could not read the publish details: ${errText(failure)}`)
    }
  }

  function drop(): void {
    clearTimeout(saving)
    saving = undefined
  }

  function save(): Promise<void> {
    if (saving === undefined) return saved
    drop()
    saved = saved
      .then(async () => {
        const now = draft()
        await main.invoke("publish:draft", id, scene, now)
        stored = now
      })
      .catch((failure) => fail(`Could not keep the publish details: ${errText(failure)}`))
    return saved
  }

  function saveSoon(): void {
    drop()
    saving = setTimeout(save, SAVE_AFTER_MS)
  }

  return {
    isRead,
    draft,
    isSuggested,
    save,
    saveSoon,
    change(patch: Partial<YouTubeDraft>): void {
      setDraft((now) => ({ ...now, ...patch }))
      setSuggested(false)
      onChange(Object.keys(patch))
      if ("thumbnail" in patch) void showThumbnail()
      saveSoon()
    },
    /** Takes up what the project keeps. */
    async reload(isFromAgent: boolean): Promise<void> {
      if (isFromAgent) drop()
      else void save()
      saved = saved.then(() => read(isFromAgent))
      await saved
    },
  }
}

/** The fields that were typed in since they were stored, and that nobody else has written since. */
function typedBeside(typed: YouTubeDraft, stored: YouTubeDraft, now: YouTubeDraft): Partial<YouTubeDraft> {
  const isSame = (one: YouTubeDraft, other: YouTubeDraft, field: keyof YouTubeDraft) =>
    JSON.stringify(one[field]) === JSON.stringify(other[field])
  const fields = Object.keys(typed) as (keyof YouTubeDraft)[]
  const own = fields.filter((field) => !isSame(typed, stored, field) && isSame(now, stored, field))
  return Object.fromEntries(own.map((field) => [field, typed[field]]))
}
