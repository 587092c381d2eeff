import { mkdtemp, rm, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import type { Glossary } from "../../shared/text/glossary"
import { log } from "../log/log"
import { writeWav16k } from "../media/sound/decode"
import type { Span as MediaSpan } from "../media/sound/samples"
import type { ModelProcess } from "../model-process/model-process"
import { type Span as SoundSpan, summary, timeline } from "../model-process/sounds/sound-tags"
import { toSeconds } from "../model-process/words/timed-words"
import type { HostTranscript, Span, SpeechOptions } from "../model-process/words/transcribe"
import {
  DIARIZATION,
  DPDFNET,
  LANGUAGE_PACK,
  LANGUAGES_ONLY,
  type ModelManifest,
  PARAKEET,
  SILERO_VAD,
  TAGGING,
  WAV2VEC2,
  WHISPER,
} from "../models/manifests"
import { type Models, setUpFailure } from "../models/models"
import { untilAborted } from "../processes/until-aborted"
import type { Tell } from "../processes/work"
import { TranscriptCache } from "./transcript-cache"

/** Without these, no English is transcribed. */
const CAPTIONS: readonly ModelManifest[] = [PARAKEET, WAV2VEC2]
const MODELS: readonly ModelManifest[] = [...CAPTIONS, SILERO_VAD]

const HEADER_BYTES = 44
const MAX_WAV_BYTES = 100 * 1024 * 1024
/** What of a recording fits: 32,000 bytes a second, with room for the header. */
const MAX_SECONDS = (MAX_WAV_BYTES - 4096) / 32_000

export interface TranscribeOptions extends SpeechOptions, MediaSpan {
  /** A text that is only aligned. */
  words?: string[]
  glossary?: Glossary
  /** Downloads nothing. */
  offline?: boolean
  signal?: AbortSignal
  tell?: Tell
}

/** Times are seconds in the file. */
export type TimedTranscript = HostTranscript

export interface TranscriberUses {
  cacheDir: string
  modelProcess: Pick<ModelProcess, "call">
  models: Models
}

/** Turns media into timed words, names its sounds and cleans its speech, all on this machine. */
export class Transcriber {
  readonly #process: TranscriberUses["modelProcess"]
  readonly #models: Models
  readonly #cache: TranscriptCache

  constructor({ cacheDir, modelProcess, models }: TranscriberUses) {
    this.#process = modelProcess
    this.#models = models
    this.#cache = new TranscriptCache(cacheDir)
  }

  async status() {
    const statuses = (models: readonly ModelManifest[]) => Promise.all(models.map(this.#models.status))
    const [models, pack] = await Promise.all([statuses(MODELS), statuses(LANGUAGE_PACK)])
    const { installing: progress, failure } = this.#models
    return {
      id: PARAKEET.id,
      installed: models.slice(0, CAPTIONS.length).every(({ installed }) => installed),
      progress,
      failure,
      queued: this.#models.isQueued(CAPTIONS),
      models,
      languages: {
        installed: pack.every(({ installed }) => installed),
        expectedBytes: pack.reduce((sum, { expectedBytes }) => sum + expectedBytes, 0),
        downloading: progress?.languages === true,
        queued: this.#models.isQueued(LANGUAGES_ONLY),
      },
    }
  }

  install = (): Promise<void> => this.#models.install(MODELS)

  installLanguages = (): Promise<void> => this.#models.install(LANGUAGE_PACK)

  /** What has arrived is kept, and the next download goes on from there. */
  cancelInstall = (pack?: "languages"): void =>
    this.#models.cancelInstall(pack === "languages" ? LANGUAGES_ONLY : CAPTIONS)

  /** Whether this could be transcribed without a download. */
  async hasModels(options: SpeechOptions & { words?: string[] }): Promise<boolean> {
    return this.#models.areInstalled(needed(options))
  }

  /** The bytes that would be downloaded before this could be transcribed. */
  async missingBytes(options: SpeechOptions): Promise<number> {
    const models = options.whisper ? needed(options) : MODELS
    const statuses = await Promise.all(models.map(this.#models.status))
    const missing = statuses.filter(({ installed }) => !installed)
    return missing.reduce((sum, { expectedBytes }) => sum + expectedBytes, 0)
  }

  async transcribe(path: string, options: TranscribeOptions = {}): Promise<TimedTranscript> {
    const { words, offline = false, signal, tell = () => {}, start = 0 } = options
    const glossary = !words && Object.keys(options.glossary ?? {}).length > 0 ? options.glossary : undefined
    const speech = speechOptions(options)
    tell({ stage: "preparing" })
    const transcript = await this.#withSound(path, options, "No speech detected", async (wavPath) => {
      const isDetected = words || speech.whisper || (await this.#detectsSpeech(!offline, tell, signal))
      const hasOptions = Object.keys(speech).length > 0
      const madeWith = [words, hasOptions && speech, glossary, !isDetected && "no-detection"]
      const file = await this.#cache.fileFor(wavPath, madeWith)
      const cached = await this.#cache.read(file)
      if (cached) return cached
      await this.#ensure(needed(options), { offline, tell, signal })
      const job = { wavPath, models: this.#models.dir, words, glossary, ...speech }
      const made = await this.#process.call("transcribe", job, { signal, tell })
      await this.#cache.write(file, made)
      return made
    })
    if (transcript.segments.length === 0 && !words) throw new Failure("not-found", "No speech detected")
    return inSourceTime(transcript, start)
  }

  /** What is heard in a recording, and when. */
  async listen(path: string, options: MediaSpan & { signal?: AbortSignal } = {}) {
    const { signal, start = 0 } = options
    const windows = await this.#withSound(path, options, "There is no audio in that range", async (wavPath) => {
      await this.#models.prepare(TAGGING, signal).catch(setUpFailure("sound recognition"))
      return this.#process.call("listen", { wavPath, models: this.#models.dir }, { signal })
    })
    const shifted = windows.map((window) => ({ ...window, start: window.start + start, end: window.end + start }))
    const spans: SoundSpan[] = timeline(shifted)
    return { summary: summary(spans), timeline: spans }
  }

  /** Where somebody speaks in a recording. */
  async findSpeech(path: string, options: MediaSpan & { signal?: AbortSignal } = {}): Promise<Span[]> {
    const { signal, start = 0 } = options
    await this.#models.prepare(SILERO_VAD, signal).catch(setUpFailure("speech detection"))
    const regions = await this.#withSound(path, options, "There is no audio in that range", (wavPath) =>
      this.#process.call("find-speech", { wavPath, models: this.#models.dir }, { signal }),
    )
    return regions.map(({ startUs, endUs }) => ({ start: start + toSeconds(startUs), end: start + toSeconds(endUs) }))
  }

  /**
   * Takes the noise out of speech: one channel of 16-bit samples at 48 kHz without a header, from one file into another.
   * A limit keeps some of the noise, for a lighter touch.
   */
  async denoise(
    input: string,
    output: string,
    options: { attenuationLimitDb?: number; signal?: AbortSignal; tell?: Tell } = {},
  ): Promise<{ samples: number; sampleRate: number }> {
    const { attenuationLimitDb, ...call } = options
    await this.#models.prepare(DPDFNET, call.signal).catch(setUpFailure("de-noising"))
    return this.#process.call("denoise", { models: this.#models.dir, input, output, attenuationLimitDb }, call)
  }

  /** Prepares the sound of a file, or of a span of it, for the models. */
  async #withSound<T>(
    path: string,
    { start = 0, end, signal }: MediaSpan & { signal?: AbortSignal },
    silent: string,
    work: (wavPath: string) => Promise<T>,
  ): Promise<T> {
    if (end !== undefined && end - start > MAX_SECONDS) throw tooLong()
    const folder = await mkdtemp(join(tmpdir(), "pelmor-transcribe-"))
    try {
      const wavPath = join(folder, "sound.wav")
      await writeWav16k(path, wavPath, { start, end, signal })
      const { size } = await stat(wavPath)
      if (size > MAX_WAV_BYTES) throw tooLong()
      if (size <= HEADER_BYTES) throw new Failure("not-found", silent)
      return await work(wavPath)
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }

  /** English is read more surely where speech is detected, and also without that. */
  async #detectsSpeech(mayDownload: boolean, tell: Tell, signal?: AbortSignal): Promise<boolean> {
    if (await this.#models.areInstalled([SILERO_VAD])) return true
    if (!mayDownload) return false
    try {
      // Whoever has none of the models gets all in one download.
      const missing = (await this.#models.areInstalled(CAPTIONS)) ? [SILERO_VAD] : MODELS
      await this.#ensure(missing, { offline: false, tell, signal })
      return true
    } catch (error) {
      if (error instanceof Failure && error.code === "canceled") throw error
      const why =
        "speech detection is not installed and could not be downloaded, so recognition reads every stretch with sound"
      log("warn", `[transcribe] ${why}: ${(error as Error).message}`)
      return false
    }
  }

  async #ensure(
    models: readonly ModelManifest[],
    { offline, tell, signal }: { offline: boolean; tell: Tell; signal?: AbortSignal },
  ): Promise<void> {
    if (!(await this.#models.areInstalled(models))) {
      if (offline) {
        throw new Failure("unavailable", "The speech models are not installed, and this call downloads nothing.")
      }
      tell({ stage: "installing" })
      // The download goes on for the next try when this one is given up.
      await untilAborted(this.#installAll(models), signal).catch(setUpFailure("speech recognition"))
    }
    for (const model of models) await this.#models.prepare(model, signal)
  }

  /** A download that was joined may have been of another set. */
  async #installAll(models: readonly ModelManifest[]): Promise<void> {
    while (!(await this.#models.areInstalled(models))) await this.#models.install(models)
  }
}

function needed({ words, whisper, speakers }: SpeechOptions & { words?: string[] }): ModelManifest[] {
  const own = words ? [WAV2VEC2] : whisper ? [WHISPER[whisper], SILERO_VAD] : CAPTIONS
  return [...own, ...(speakers ? DIARIZATION : [])]
}

/** Only the models for all languages are told one. */
const speechOptions = ({ whisper, language = "auto", speakers }: SpeechOptions): SpeechOptions => ({
  ...(whisper && { whisper, language }),
  ...(speakers && { speakers }),
})

function inSourceTime(transcript: HostTranscript, offset: number): TimedTranscript {
  const shift = (time: number) => Math.round((time + offset) * 1_000_000) / 1_000_000
  const moved = <T extends Span>(spans: readonly T[] = []) =>
    spans.length === 0 ? undefined : spans.map((span) => ({ ...span, start: shift(span.start), end: shift(span.end) }))
  const { segments, quality, language, corrections, unheard, sounds, longWords } = transcript
  return {
    segments: offset === 0 ? segments : segments.map((segment) => ({ ...segment, words: moved(segment.words) ?? [] })),
    quality,
    language,
    corrections: moved(corrections),
    unheard: moved(unheard),
    sounds: moved(sounds),
    longWords: moved(longWords),
  }
}

const tooLong = () =>
  invalidInput(
    "Prepared audio exceeds 100 MiB: at most 54 minutes can be transcribed at once. Transcribe a shorter window.",
  )
