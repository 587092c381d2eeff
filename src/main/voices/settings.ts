import { appEnv } from "../../shared/env"
import { Failure } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { readAppState, writeAppState } from "../files/app-state/app-state"
import { jsonText } from "../files/content/json"
import { serial } from "../files/serial"
import { log } from "../log/log"
import { type Cipher, SealedElsewhere } from "../secrets"
import type { EngineId } from "./engines/engine"

// What the user chose for voices, and the keys of their accounts. The keys rest sealed and stay in the main process:
// pages and agents only learn where one comes from.

export interface VoiceSettings {
  /** What reads when nobody names a voice. */
  engine?: EngineId
  /** The voice of each engine. */
  voices?: Partial<Record<EngineId, string>>
  /** The model of each service. */
  models?: Partial<Record<EngineId, string>>
  /** The user's own server. */
  custom?: { url?: string; model?: string }
}

/** "reenter" is a key that an earlier version kept where this one doesn't look. */
export type KeySource = "saved" | "environment" | "reenter" | null

interface VoiceFile extends VoiceSettings {
  /** What the cipher sealed, in Base64. */
  keys?: Partial<Record<EngineId, string>>
}

type Environment = Record<string, string | undefined>

const KEY_ENV: Partial<Record<EngineId, string>> = {
  elevenlabs: "ELEVENLABS_API_KEY",
  cartesia: "CARTESIA_API_KEY",
  gemini: "GEMINI_API_KEY",
  custom: "PELMOR_TTS_API_KEY",
}

export class VoiceSettingsStore {
  #file: VoiceFile | undefined

  constructor(
    private readonly path: string,
    private readonly cipher: Cipher,
    private readonly environment: Environment = process.env,
  ) {}

  async get(): Promise<VoiceSettings> {
    const { keys: _, ...settings } = await this.#read()
    return settings
  }

  /** Each voice and model of the patch takes the place of its own engine's. */
  update(patch: VoiceSettings): Promise<void> {
    return this.#change((file) => ({
      ...file,
      ...(patch.engine !== undefined && { engine: patch.engine }),
      ...(patch.voices && { voices: { ...file.voices, ...patch.voices } }),
      ...(patch.models && { models: { ...file.models, ...patch.models } }),
      ...(patch.custom && { custom: { ...file.custom, ...patch.custom } }),
    }))
  }

  async key(engine: EngineId): Promise<string | undefined> {
    return (await this.#savedKey(engine)).key ?? this.#environmentKey(engine)
  }

  async keySource(engine: EngineId): Promise<KeySource> {
    const { key, isElsewhere } = await this.#savedKey(engine)
    if (key) return "saved"
    if (this.#environmentKey(engine)) return "environment"
    return isElsewhere ? "reenter" : null
  }

  /** A blank one takes the saved key away. */
  async setKey(engine: EngineId, given: string): Promise<void> {
    const key = given.trim()
    if (key && !this.cipher.available()) {
      throw new Failure(
        "unavailable",
        `This system has no keyring to keep the key safe. Set the ${KEY_ENV[engine] ?? "engine's"} environment variable before starting Pelmor instead.`,
      )
    }
    const sealed = key && Buffer.from(this.cipher.encrypt(key)).toString("base64")
    await this.#change(({ keys, ...file }) => {
      const { [engine]: _, ...others } = keys ?? {}
      return { ...file, keys: sealed ? { ...others, [engine]: sealed } : others }
    })
  }

  /** A key that no longer opens counts as none. */
  async #savedKey(engine: EngineId): Promise<{ key?: string; isElsewhere?: boolean }> {
    const sealed = (await this.#read()).keys?.[engine]
    if (typeof sealed !== "string" || !this.cipher.available()) return {}
    try {
      return { key: this.cipher.decrypt(Buffer.from(sealed, "base64")) }
    } catch (error) {
      return { isElsewhere: error instanceof SealedElsewhere }
    }
  }

  #environmentKey(engine: EngineId): string | undefined {
    const name = KEY_ENV[engine] ?? ""
    const value = name.startsWith("PELMOR_")
      ? appEnv(name.slice("PELMOR_".length), this.environment)
      : this.environment[name]
    return value?.trim() || undefined
  }

  /** Each change begins with what the last one left. */
  #change(change: (file: VoiceFile) => VoiceFile): Promise<void> {
    return serial(this.path, async () => {
      const next = change(await this.#load())
      await writeAppState(this.path, jsonText(next))
      this.#file = next
    })
  }

  /** A file that can't be read now is tried again with the next use, and nothing is saved over it. */
  async #read(): Promise<VoiceFile> {
    return this.#load().catch((error) => {
      log("warn", `[voice] ${error.message}`)
      return {}
    })
  }

  async #load(): Promise<VoiceFile> {
    if (this.#file) return this.#file
    this.#file = await readAppState<VoiceFile>(this.path, {}, isVoiceFile)
    return this.#file
  }
}

/** What people may have edited by hand has its parts where they are looked for. */
const isVoiceFile = (value: unknown): value is VoiceFile =>
  isRecord(value) &&
  ["voices", "models", "custom", "keys"].every((part) => value[part] === undefined || isRecord(value[part]))
