import { join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { beginningOf } from "../../../shared/text/beginning"
import { jsonText, readJson } from "../../files/content/json"
import { sha256 } from "../../files/content/sums"
import { madeFiles } from "../../files/project/made-files"
import { serial } from "../../files/serial"
import { captionSegments, type Segment, toUs } from "../../model-process/words/timed-words"
import { fileSize } from "../../models/status"
import { untilAborted } from "../../processes/until-aborted"
import type { Engine } from "../engines/engine"
import type { Respellings } from "../lexicon/pronounce"
import { type Chunk, chunksFor, hasWords, scriptWords } from "./script-text"
import { estimatedTiming, writtenTiming } from "./word-times"

// A script read aloud: its sound in a WAV file, and beside it the time of every word, for captions.

export type Quality = "draft" | "final"

/** The longest script of one voice-over, in characters. */
export const MAX_SCRIPT_CHARS = 10_000

interface Reading {
  engine: Engine
  /** The engine's own id. */
  voice: string
  /** Of a service, which has several. */
  model?: string
  language: string
  /** 1 is normal. */
  speed: number
  quality: Quality
  /** From a word in lower case to its phonemes, for words that the engine's lexicon lacks. */
  lexiconEntries?: Record<string, string>
}

export interface VoiceoverRequest extends Reading {
  text: string
  /** The person's own server, which has voices of its own. */
  manner?: string
  pronounce: Respellings
}

export interface SpeakRequest extends Reading {
  chunks: readonly Chunk[]
  /** The path of the WAV file, which is there whole or not at all. */
  output: string
  signal?: AbortSignal
}

/** What reads, and what times the words of a text that it is told. */
export interface Speaker {
  speak(request: SpeakRequest): Promise<{ duration: number }>
  transcribe(path: string, options: { words: string[]; signal?: AbortSignal }): Promise<{ segments: Segment[] }>
}

/** The word times of a voice-over, as its JSON file has them. */
interface Words {
  segments: Segment[]
  /** Seconds. */
  duration: number
  /** Estimated times share out the sound by the length of the words. */
  timing: "aligned" | "estimated"
}

export interface Voiceover extends Words {
  path: string
  transcript: string
  /** It was there already, and nothing was spoken. */
  reused: boolean
}

/** Reads a text into a folder, under a name that the same request always has: it is never spoken twice. */
export function createVoiceover(
  speaker: Speaker,
  request: VoiceoverRequest,
  folder: string,
  { signal, stem = fileStem(request) }: { signal?: AbortSignal; stem?: string } = {},
): Promise<Voiceover> {
  const path = join(folder, `${stem}.wav`)
  const transcript = join(folder, `${stem}.json`)
  // Two at once would write the same file.
  const voiceover = serial(path, async () => {
    const words = await readVoiceover(folder, stem)
    if (words) return { path, transcript, ...words, reused: true }
    const made = await madeFiles()
    await made.setAside(path)
    const spoken = await speak(speaker, request, path, signal)
    await made.add(path)
    await made.replace(transcript, jsonText(spoken))
    return { path, transcript, ...spoken, reused: false }
  })
  return untilAborted(voiceover, signal)
}

/** What a folder has of a voice-over; nothing unless both of its files are there. */
export async function readVoiceover(folder: string, stem: string): Promise<Words | undefined> {
  const [words, sound] = await Promise.all([
    readJson<unknown>(join(folder, `${stem}.json`), undefined),
    fileSize(join(folder, `${stem}.wav`)),
  ])
  return sound > 0 && isWords(words) ? words : undefined
}

const isWords = (value: unknown): value is Words =>
  isRecord(value) && typeof value.duration === "number" && Array.isArray(value.segments)

async function speak(
  speaker: Speaker,
  { text, pronounce, ...reading }: VoiceoverRequest,
  path: string,
  signal?: AbortSignal,
): Promise<Words> {
  if (!hasWords(text)) throw invalidInput("The script has no words to read. Pass some text.")
  const chunks = chunksFor(text, pronounce, reading.engine)
  const { duration } = await speaker.speak({ ...reading, chunks, output: path, signal })
  const words = scriptWords(text, pronounce)
  // The aligner knows English alone.
  if (!/^en(?:[-_]|$)/i.test(reading.language)) {
    return { segments: captionSegments(estimatedTiming(words, duration)), duration, timing: "estimated" }
  }
  const { segments } = await speaker.transcribe(path, { words: words.flatMap(({ spoken }) => spoken), signal })
  const aligned = segments
    .flatMap(({ words }) => words)
    .map(({ text, start, end }) => ({ text, startUs: toUs(start), endUs: toUs(end) }))
  return { segments: captionSegments(writtenTiming(words, aligned)), duration, timing: "aligned" }
}

/** The first words of a text, so that people find the file, and a hash of all that changes the sound. */
export function fileStem(request: VoiceoverRequest): string {
  const {
    text,
    engine,
    voice,
    model = null,
    language,
    speed,
    quality,
    pronounce,
    lexiconEntries = {},
    manner,
  } = request
  const asked = [text, voice, language, speed, quality, pronounce]
  const others = [engine.id, model, ...asked, lexiconEntries, ...(manner ? [manner] : [])]
  // Voice-overs from before there were other engines are found again.
  const key = engine.id === "supertonic" ? ["Supertonic 3", ...asked] : others
  const words = text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, " ")
    .trim()
    .split(" ")
  const slug = beginningOf(words.slice(0, 6).join("-"), 48) || "voiceover"
  return `${slug}-${sha256(JSON.stringify(key)).slice(0, 8)}`
}
