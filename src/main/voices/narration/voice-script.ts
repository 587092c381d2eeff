import { readFile } from "node:fs/promises"
import { basename, dirname, join, posix } from "node:path"
import pLimit from "p-limit"
import { canceled, invalidInput } from "../../../shared/failure"
import { NARRATION, NARRATION_WORDS } from "../../../shared/narration/narration"
import type { ParsedScript } from "../../../shared/narration/script"
import { joined, round } from "../../../shared/numbers"
import { jsonText } from "../../files/content/json"
import { madeFiles } from "../../files/project/made-files"
import { ownFile, ownMediaPlace } from "../../files/project/own-files"
import { PARAGRAPH_PAUSE_S, peakNormalize } from "../../model-process/voices/voice-sound"
import type { Segment } from "../../model-process/words/timed-words"
import { encodeWav } from "../../sound/effects/wav"
import { voiceName } from "../engines/engines"
import { decode, RATE } from "../sound"
import { createVoiceover, type Quality, type Speaker, type Voiceover } from "../voiceover/voiceover"
import type { PreparedRead } from "../voices"
import { beatStem, cacheDir, spansOf } from "./beats"
import { type NarrationFile, readNarration } from "./narration-file"

const DECODED_AT_ONCE = 4

export interface VoiceOptions {
  quality?: Quality
  signal?: AbortSignal
  onProgress?: (done: number, total: number) => void
}

/** Times are seconds. */
export interface VoiceResult {
  /** Of the sound, and of its words. */
  path: string
  transcript: string
  /** The library path that somebody's own recording has now, which had the narration's name. */
  keptExisting?: string
  duration: number
  timing: NarrationFile["timing"]
  /** The beats that were spoken now; all others were there. */
  read: number[]
  /** How much later each begins than before. */
  beats: { index: number; start: number; end: number; moved: number }[]
}

export const noBeats = () => invalidInput("The script has no beats to read. Write some paragraphs first.")

/**
 * Reads what has changed of a script and joins all of its beats. The narration is replaced at the very end: one that is
 * canceled or fails leaves the last one as it was, and what was read until then is there for the next time.
 */
export async function voiceScript(
  projectDir: string,
  { beats, meta }: ParsedScript,
  read: PreparedRead,
  speaker: Speaker,
  { quality = "final", signal, onProgress }: VoiceOptions = {},
): Promise<VoiceResult> {
  if (beats.length === 0) throw noBeats()
  const folder = await cacheDir(projectDir)
  const last = await readNarration(projectDir)
  const stems = beats.map(({ text }) => beatStem(text, read, meta.pronounce))
  const voiced: Voiceover[] = []
  for (const [i, { text }] of beats.entries()) {
    if (signal?.aborted) throw canceled()
    const { approximated: _, ...reading } = read
    const request = { ...reading, text, speed: 1, quality }
    voiced.push(await createVoiceover(speaker, request, folder, { signal, stem: stems[i] }))
    onProgress?.(i + 1, beats.length)
  }

  const { samples, starts, ends } = await joinBeats(voiced, signal)
  const path = await ownMediaPlace(projectDir, join("assets", NARRATION))
  const transcript = await ownFile(projectDir, join("assets", NARRATION_WORDS))
  const narration: NarrationFile = {
    duration: round(samples.length / RATE),
    timing: voiced.every(({ timing }) => timing === "aligned") ? "aligned" : "estimated",
    segments: voiced.flatMap(({ segments }, i) => segments.map((segment) => shifted(segment, starts[i]!))),
    beats: beats.map(({ text }, i) => ({ text, stem: stems[i]!, start: round(starts[i]!), end: round(ends[i]!) })),
    voice: voiceName(read.engine, read.voice),
  }
  if (signal?.aborted) throw canceled()
  const made = await madeFiles(projectDir)
  const theirs = await made.replace(path, encodeWav([peakNormalize(samples)], RATE))
  await made.replace(transcript, jsonText(narration))

  const before = spansOf(stems, last)
  return {
    path,
    transcript,
    ...(theirs && { keptExisting: posix.join(dirname(NARRATION), basename(theirs)) }),
    duration: narration.duration,
    timing: narration.timing,
    read: voiced.flatMap(({ reused }, index) => (reused ? [] : index)),
    beats: narration.beats.map(({ start, end }, index) => {
      const was = before[index]
      return { index, start, end, moved: was ? round(start - was.start) : 0 }
    }),
  }
}

async function joinBeats(voiced: readonly Voiceover[], signal?: AbortSignal) {
  const limit = pLimit(DECODED_AT_ONCE)
  const sounds = await Promise.all(
    voiced.map(({ path }) => limit(async () => decode({ bytes: await readFile(path) }, signal))),
  )
  const pause = new Float32Array(Math.round(PARAGRAPH_PAUSE_S * RATE))
  const samples = joined(sounds.flatMap((sound, i) => (i === 0 ? [sound] : [pause, sound])))
  let at = 0
  const starts = sounds.map(({ length }) => {
    const start = at
    at += length + pause.length
    return start / RATE
  })
  return { samples, starts, ends: sounds.map(({ length }, i) => starts[i]! + length / RATE) }
}

const shifted = (segment: Segment, by: number): Segment => ({
  ...segment,
  words: segment.words.map((word) => ({ ...word, start: round(word.start + by), end: round(word.end + by) })),
})
