import { canceled, Failure, invalidInput } from "../../shared/failure"
import { joined } from "../../shared/numbers"
import { within } from "../../shared/within"
import { PARAGRAPH_PAUSE_S, peakNormalize } from "../model-process/voices/voice-sound"
import type { DownloadProgress } from "../models/models"
import { writeWav } from "../sound/effects/wav"
import { type CloudAudio, CloudError, type CloudRequest, type Fetch } from "./cloud/call"
import { cartesiaSpeak, cartesiaVoices } from "./cloud/cartesia"
import { customVoices, openaiSpeak } from "./cloud/custom-server"
import { elevenModels, elevenSpeak, elevenVoices } from "./cloud/elevenlabs"
import { geminiSpeak } from "./cloud/gemini"
import type { Engine, EngineId, EngineModel, EngineVoice } from "./engines/engine"
import { ENGINES, engine, findEngine, parseVoice } from "./engines/engines"
import { kokoroLexicons } from "./engines/kokoro-voices"
import { lexiconPronounce, type Respellings } from "./lexicon/pronounce"
import type { LocalSpeaker } from "./local-speaker"
import type { KeySource, VoiceSettingsStore } from "./settings"
import { decode, RATE } from "./sound"
import type { Quality, SpeakRequest } from "./voiceover/voiceover"

/** Pages ask for the lists whenever they show an engine. */
const LISTS_LAST_MS = 10 * 60_000
/** Whoever only wants to show a name waits no longer. */
const NAMES_WAIT_MS = 1000

const SPEAK: Partial<Record<EngineId, (fetch: Fetch, request: CloudRequest) => Promise<CloudAudio>>> = {
  elevenlabs: elevenSpeak,
  cartesia: cartesiaSpeak,
  gemini: geminiSpeak,
  custom: openaiSpeak,
}

/** A reading whose voice, language and words are settled. */
export interface PreparedRead {
  engine: Engine
  /** The engine's own id. */
  voice: string
  /** Only services have several. */
  model?: string
  /** What else makes it sound otherwise: the person's own server, or a draft by the model that reads the final version. */
  manner?: string
  language: string
  pronounce: Respellings
  lexiconEntries?: Record<string, string>
  /** Words whose pronunciation was guessed from their spelling. */
  approximated: string[]
}

export interface ReadRequest {
  /** As agents and scripts name it: "kokoro:af_heart", or the engine's own id. */
  voice?: string
  language?: string
  quality: Quality
  pronounce?: Respellings
  /** Without any, the request is only checked. */
  texts: readonly string[]
}

export interface EngineStatus
  extends Pick<Engine, "id" | "label" | "kind" | "summary" | "languages" | "keyUrl" | "models"> {
  /** The one that it reads with by default. */
  voice: string
  /** It can read now, a local one perhaps after its download. */
  ready: boolean
  installed?: boolean
  download?: DownloadProgress
  /** Where the key comes from. */
  key?: KeySource
  /** Why it is not ready or not installed. */
  reason?: string
  /** For final readings. */
  model?: string
  /** The user's own server. */
  url?: string
}

interface VoicesUses {
  settings: VoiceSettingsStore
  local: Pick<LocalSpeaker, "isInstalled" | "download" | "lexicon" | "speak">
  fetch?: Fetch
}

/** Everything that reads text aloud: which engines and voices there are, which is meant, and the reading itself. */
export class Voices {
  readonly settings: VoiceSettingsStore
  readonly #local: VoicesUses["local"]
  readonly #fetch: Fetch
  readonly #lists = new Map<string, { atMs: number; list: unknown[] }>()
  #forgotten = 0

  constructor({ settings, local, fetch = globalThis.fetch }: VoicesUses) {
    this.settings = settings
    this.#local = local
    this.#fetch = fetch
  }

  // Which engines and voices there are

  async defaultEngine(): Promise<Engine> {
    return findEngine((await this.settings.get()).engine) ?? engine("kokoro")
  }

  async defaultVoice({ id, defaultVoice }: Engine): Promise<string> {
    return (await this.settings.get()).voices?.[id] || defaultVoice
  }

  async model({ id, models, draftModel }: Engine, quality: Quality): Promise<string | undefined> {
    const settings = await this.settings.get()
    if (id === "custom") return settings.custom?.model || "tts-1"
    if (!models) return undefined
    return (quality === "draft" && draftModel) || settings.models?.[id] || models[0]!.id
  }

  statuses(): Promise<EngineStatus[]> {
    return Promise.all(ENGINES.map((engine) => this.status(engine)))
  }

  async status(engine: Engine): Promise<EngineStatus> {
    const { id, label, kind, summary, languages, keyUrl } = engine
    const common = { id, label, kind, summary, languages, keyUrl, voice: await this.defaultVoice(engine) }
    if (kind === "local") {
      const installed = await this.#local.isInstalled(engine)
      const reason = installed ? undefined : `The ${label} model downloads on first use.`
      return { ...common, ready: true, installed, download: this.#local.download(engine), reason }
    }
    const [key, model] = await Promise.all([this.settings.keySource(id), this.model(engine, "final")])
    if (id === "custom") {
      const { url } = (await this.settings.get()).custom ?? {}
      return { ...common, ready: Boolean(url), key, model, url, reason: url ? undefined : noAddress().message }
    }
    const ready = key === "saved" || key === "environment"
    const again = `The ${label} API key needs to be entered again in Settings > Voiceover (this version no longer reads keys from the macOS Keychain).`
    const reason = ready ? undefined : key === "reenter" ? again : noKey(engine).message
    return { ...common, ready, key, model, models: engine.models, reason }
  }

  async voices(engine: Engine, signal?: AbortSignal): Promise<readonly EngineVoice[]> {
    const { id, voices } = engine
    if (id === "custom") {
      const [url, key] = await Promise.all([this.#customUrl(), this.settings.key(id)])
      return this.#listed("voices", id, () => customVoices(this.#fetch, url, key, signal))
    }
    const ask = id === "elevenlabs" ? elevenVoices : id === "cartesia" ? cartesiaVoices : undefined
    if (!ask) return voices ?? []
    const key = await this.#requireKey(engine)
    return this.#listed("voices", id, () => ask(this.#fetch, key, signal))
  }

  /** What people call a voice. Those of a service have ids that say nothing, and names that have to be asked for. */
  async titleOf(engine: Engine, voice: string): Promise<string> {
    const asked = async () => within(NAMES_WAIT_MS, this.voices(engine), () => [])
    const voices = engine.voices ?? (await asked().catch(() => []))
    return voices.find(({ id }) => id === voice)?.name ?? voice
  }

  async models(engine: Engine, signal?: AbortSignal): Promise<readonly EngineModel[]> {
    const { id, models = [] } = engine
    const key = id === "elevenlabs" ? await this.settings.key(id) : undefined
    if (!key) return models
    const own = await this.#listed("models", id, () => elevenModels(this.#fetch, key, signal)).catch(() => [])
    return own.length > 0 ? own : models
  }

  /** Another key may have other voices. */
  forget(id?: EngineId): void {
    this.#forgotten++
    for (const list of this.#lists.keys()) if (!id || list.endsWith(`:${id}`)) this.#lists.delete(list)
  }

  // Reading

  /** Settles a reading before anything is downloaded or paid for, or says what has to change. */
  async prepare({ voice: asked, language, quality, pronounce = {}, texts }: ReadRequest): Promise<PreparedRead> {
    const { engine, voice } = await this.choose(asked)
    const { id, label, voices } = engine
    const { ready, reason } = await this.status(engine)
    if (!ready) {
      const advice = "Or use a local engine: voices lists them. Never ask the user to paste a key into the chat."
      throw new Failure("unavailable", reason!, { advice })
    }
    const known = voices?.find((known) => known.id === voice)
    if (voices && !known) {
      throw new Failure("not-found", `${label} has no voice "${voice}".`, {
        advice: `Use voices with engine: "${id}" to list them.`,
      })
    }
    if (!voice) {
      throw invalidInput(`${label} has no default voice yet. Choose one in Settings > Voiceover.`, {
        advice: `Or pass voice: use voices with engine: "${id}" to choose one.`,
      })
    }
    const read = language || (id === "kokoro" ? primary(known!.language!) : "en")
    refuseLanguage(engine, known, read)
    const spaced = Object.keys(pronounce).find((word) => /\s/.test(word))
    if (spaced !== undefined) {
      throw invalidInput(
        `pronounce replaces single words, and "${spaced}" has a space in it. Give each word its own entry.`,
      )
    }
    const manner = id === "custom" ? await this.#customUrl() : id === "supertonic" && quality === "draft" && quality
    const settled = {
      engine,
      voice,
      model: await this.model(engine, quality),
      language: read,
      ...(manner && { manner }),
    }
    if (id !== "kokoro" || texts.length === 0) return { ...settled, pronounce, approximated: [] }
    const lexicon = await this.#local.lexicon(engine, voice)
    const ownNumbers = kokoroLexicons(voice).fsts.length > 0
    const { entries, ...words } = lexiconPronounce(texts.join("\n\n"), lexicon, pronounce, { ownNumbers })
    return { ...settled, ...words, lexiconEntries: entries }
  }

  /** What a request means by a voice's name. */
  async choose(asked?: string): Promise<{ engine: Engine; voice: string }> {
    const fallback = await this.defaultEngine()
    if (!asked) return { engine: fallback, voice: await this.defaultVoice(fallback) }
    const { engine: named, voice } = parseVoice(asked)
    if (named) return { engine: named, voice }
    // Its voices were named so before there were other engines.
    const supertonic = engine("supertonic")
    const has = ({ voices = [] }: Engine) => voices.some(({ id }) => id === voice)
    return { engine: !has(fallback) && has(supertonic) ? supertonic : fallback, voice }
  }

  /** Reads into a WAV file; gives its length in seconds. */
  async speak(request: SpeakRequest): Promise<{ duration: number }> {
    const { engine, chunks, voice, model = "", language, speed, output, signal } = request
    if (engine.kind === "local") return this.#local.speak(request)
    const { id, label } = engine
    const isCustom = id === "custom"
    const key = isCustom ? await this.settings.key(id) : await this.#requireKey(engine)
    const url = isCustom ? await this.#customUrl() : undefined
    const pieces: Float32Array[] = []
    // In order: the voice goes on from one to the next.
    for (const [i, { text, pause }] of chunks.entries()) {
      if (signal?.aborted) throw canceled()
      const around = { previous: chunks[i - 1]?.text, next: chunks[i + 1]?.text }
      const asked = { text, voice, model, language, speed, ...around, key, url, signal }
      const sound = await SPEAK[id]!(this.#fetch, asked)
      if (pause) pieces.push(new Float32Array(Math.round(PARAGRAPH_PAUSE_S * RATE)))
      const heard = await decode(sound, signal).catch(() => {
        if (signal?.aborted) throw canceled()
        throw new CloudError(`${label} answered with something other than sound. Try again.`)
      })
      pieces.push(heard)
    }
    const samples = joined(pieces)
    if (samples.length === 0) throw new CloudError(`${label} returned no audio.`)
    await writeWav(output, [peakNormalize(samples)], RATE)
    return { duration: samples.length / RATE }
  }

  async #requireKey(engine: Engine): Promise<string> {
    const key = await this.settings.key(engine.id)
    if (!key) throw noKey(engine)
    return key
  }

  async #customUrl(): Promise<string> {
    const { url } = (await this.settings.get()).custom ?? {}
    if (!url) throw noAddress("custom ")
    return url
  }

  /** A list that was asked for a moment ago still holds. */
  async #listed<T>(what: "voices" | "models", id: EngineId, load: () => Promise<T[]>): Promise<T[]> {
    const name = `${what}:${id}`
    const known = this.#lists.get(name)
    if (known && performance.now() - known.atMs < LISTS_LAST_MS) return known.list as T[]
    const before = this.#forgotten
    const list = await load()
    // What is still on its way when the key changes is of the old one.
    if (this.#forgotten === before) this.#lists.set(name, { atMs: performance.now(), list })
    return list
  }
}

function refuseLanguage({ id, label, languages }: Engine, voice: EngineVoice | undefined, language: string): void {
  if (languages && !languages.some((read) => read.toLowerCase() === language.toLowerCase())) {
    throw invalidInput(`${label} does not read "${language}"; it reads ${languages.join(", ")}.`, {
      advice: "Use voices to find an engine for that language, such as supertonic or a cloud engine.",
    })
  }
  if (id !== "kokoro" || primary(voice!.language!) === primary(language)) return
  throw invalidInput(`The Kokoro voice ${voice!.id} reads ${voice!.language}, not ${language}.`, {
    advice: "Pick a voice for that language with voices.",
  })
}

/** "en" of "en-GB". */
const primary = (language: string) => language.split("-")[0]!.toLowerCase()

const noKey = ({ label }: Engine) =>
  new CloudError(`No ${label} API key is set. The user can add one in Settings > Voiceover.`, "unavailable")

const noAddress = (which = "") =>
  new CloudError(`No ${which}server address is set. Add one in Settings > Voiceover.`, "unavailable")
