import { readFile } from "node:fs/promises"
import type { Glossary } from "../../../shared/text/glossary"
import type { WhisperModel } from "../../models/manifests"
import type { Tell } from "../../processes/work"
import { type Audio, readPcm16Wav } from "../wav"
import { type AlignOptions, align } from "./align/align"
import { timingModel } from "./align/timing-model"
import { type Correction, correctWords, timedCorrections } from "./correct-words"
import { detectSpeech } from "./detect-speech"
import { findTurns, type Speakers } from "./find-turns"
import { SPEECH_MAX_US } from "./language-clips"
import { identifyLanguage, recognizeLanguage } from "./recognize/any-language"
import { recognizeEnglish } from "./recognize/english"
import { labelWords, splitAtTurns, type Turn } from "./speakers"
import { captionSegments, type Region, type Segment, type TimedWord, toSeconds } from "./timed-words"

// Turns a prepared recording into timed words. English has models that hear when each word is said; in other languages
// the words of a stretch share its time.

export interface SpeechOptions {
  /** The size of the model for all languages; without it, the speech is English. */
  whisper?: WhisperModel
  /** A code of that model, or "auto". */
  language?: string
  speakers?: Speakers
}

export interface TranscribeJob extends SpeechOptions {
  wavPath: string
  /** The folder of all models. */
  models: string
  /** A text that is only aligned. */
  words?: string[]
  glossary?: Glossary
}

export interface Span {
  start: number
  end: number
}

/** Times are seconds from the start of the recording. */
export interface HostTranscript {
  segments: Segment[]
  quality: "aligned" | "aligned-with-placed-words" | "estimated"
  language: string
  corrections?: Correction[]
  /** Speech in which no words were found. */
  unheard?: Span[]
  /** Sound outside speech that gave no words. */
  sounds?: Span[]
  /** Words that last too long to be one. */
  longWords?: (Span & { text: string })[]
}

/** Such a word nearly always has speech beside it that was missed. */
const LONG_WORD_US = 2_000_000

export async function transcribe(job: TranscribeJob, tell: Tell): Promise<HostTranscript> {
  const audio = readPcm16Wav(await readFile(job.wavPath))
  if (job.speakers) tell({ stage: "diarizing" })
  const turns = job.speakers ? await findTurns(job.models, audio, job.speakers) : undefined
  return job.whisper
    ? transcribeLanguage(audio, { ...job, whisper: job.whisper }, turns, tell)
    : transcribeEnglish(audio, job, turns, tell)
}

const segmentsOf = (words: readonly TimedWord[], turns?: readonly Turn[]) =>
  captionSegments(turns ? labelWords(words, turns) : words)

async function transcribeLanguage(
  audio: Audio,
  { models, whisper, language: asked = "auto", glossary = {} }: TranscribeJob & { whisper: WhisperModel },
  turns: Turn[] | undefined,
  tell: Tell,
): Promise<HostTranscript> {
  const detected = detectSpeech(models, audio, SPEECH_MAX_US)
  const speech = turns ? splitAtTurns(detected, turns) : detected
  const isAuto = asked === "auto"
  if (speech.length === 0) return { segments: [], quality: "estimated", language: isAuto ? "unknown" : asked }
  if (isAuto) tell({ stage: "detecting" })
  const language = isAuto ? await identifyLanguage(models, whisper, audio, speech) : asked
  tell({ stage: "recognizing" })
  const report = (done: number, total: number) => tell({ stage: "recognizing", done, total })
  const heard = await recognizeLanguage(models, whisper, language, audio, speech, report)
  const { words, corrections } = correctWords(heard, glossary)
  const segments = segmentsOf(words, turns)
  return { segments, quality: "estimated", language, corrections: timedCorrections(corrections, words) }
}

async function transcribeEnglish(
  audio: Audio,
  { models, words, glossary = {} }: TranscribeJob,
  turns: Turn[] | undefined,
  tell: Tell,
): Promise<HostTranscript> {
  const report = (done: number, total: number) => tell({ stage: "recognizing", done, total })
  if (!words) tell({ stage: "recognizing" })
  const heard = words ? undefined : await recognizeEnglish(models, audio, report)
  const corrected = correctWords(heard?.words ?? [], glossary)
  const texts = words ?? corrected.words.map(({ text }) => text)
  const checks = { unheard: heard?.unheard.map(spanOf), sounds: heard?.sounds.map(spanOf) }
  if (texts.length === 0) return { segments: [], quality: "aligned", language: "en", ...checks }

  tell({ stage: "aligning" })
  const { labels, run } = await timingModel(models)
  const known: AlignOptions = heard ? { hints: corrected.words, speech: heard.speech } : {}
  const { words: aligned, placedCount } = await align(audio, texts, labels, run, known)
  const long = aligned.filter(({ placed, startUs, endUs }) => !placed && endUs - startUs > LONG_WORD_US)
  return {
    segments: segmentsOf(aligned, turns),
    quality: placedCount === 0 ? "aligned" : "aligned-with-placed-words",
    language: "en",
    corrections: timedCorrections(corrected.corrections, aligned),
    ...checks,
    longWords: long.map((word) => ({ text: word.text, ...spanOf(word) })),
  }
}

const spanOf = ({ startUs, endUs }: Region): Span => ({ start: toSeconds(startUs), end: toSeconds(endUs) })
