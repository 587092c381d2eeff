import { readdir } from "node:fs/promises"
import { groupBy } from "../../../shared/group-by"
import type { Beat, ParsedScript } from "../../../shared/narration/script"
import { round } from "../../../shared/numbers"
import { sha256 } from "../../files/content/sums"
import { ifUnreadable } from "../../files/if-missing"
import { ownFolder } from "../../files/project/own-files"
import { scriptWords } from "../voiceover/script-text"
import { readVoiceover } from "../voiceover/voiceover"
import type { PreparedRead } from "../voices"
import type { NarrationFile } from "./narration-file"

/** How fast a voice reads, until it has. */
const WORDS_PER_MINUTE = 155

/** A beat as it stands against what was voiced last. Times are seconds. */
export interface BeatStatus extends Beat {
  state: "voiced" | "changed" | "new"
  seconds: number
  estimated: boolean
  /** Where it lies in the narration. */
  start?: number
  end?: number
}

/** Names the sound of a beat: the same words in the same voice are never spoken twice. */
export function beatStem(
  text: string,
  { engine, model, voice, language, manner }: Pick<PreparedRead, "engine" | "model" | "voice" | "language" | "manner">,
  pronounce: Record<string, string> = {},
): string {
  const spoken = [engine.id, model ?? null, voice, language, text, pronounce, ...(manner ? [manner] : [])]
  return `beat-${sha256(JSON.stringify(spoken)).slice(0, 16)}`
}

/** Where a project keeps the sound of each beat. */
export const cacheDir = (projectDir: string) => ownFolder(projectDir, ".pelmor/narration")

const estimateSeconds = (text: string) => (scriptWords(text, {}).length / WORDS_PER_MINUTE) * 60

/** Without a voice that can be used, none counts as voiced. */
export async function beatStatuses(
  projectDir: string,
  { beats, meta }: ParsedScript,
  read: PreparedRead | null,
  narration: NarrationFile | null,
): Promise<BeatStatus[]> {
  const folder = await cacheDir(projectDir)
  const stems = beats.map(({ text }) => (read ? beatStem(text, read, meta.pronounce) : ""))
  const spans = spansOf(stems, narration)
  const texts = new Set(narration?.beats.map(({ text }) => text))
  const made = new Set(read ? await readdir(folder).catch(ifUnreadable([])) : [])
  return Promise.all(
    beats.map(async (beat, i): Promise<BeatStatus> => {
      const stem = stems[i]!
      const voiced = made.has(`${stem}.json`) ? await readVoiceover(folder, stem) : undefined
      const isKnown = texts.has(beat.text) || narration?.beats[i] !== undefined
      return {
        ...beat,
        state: voiced ? "voiced" : isKnown ? "changed" : "new",
        seconds: round(voiced?.duration ?? estimateSeconds(beat.text)),
        estimated: !voiced,
        ...(spans[i] && { start: spans[i].start, end: spans[i].end }),
      }
    }),
  )
}

/** Where each beat lies in a narration. Two that say the same keep their order. */
export function spansOf(stems: readonly string[], narration: NarrationFile | null) {
  const left = groupBy([...(narration?.beats ?? [])].reverse(), ({ stem }) => stem)
  return stems.map((stem) => left.get(stem)?.pop())
}
