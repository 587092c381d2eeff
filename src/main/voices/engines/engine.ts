import type { AssetRights } from "../../../shared/media/library"
import type { ModelManifest } from "../../models/manifests"

export type EngineId = "kokoro" | "supertonic" | "elevenlabs" | "cartesia" | "gemini" | "custom"

export interface EngineVoice {
  /** The engine's own. */
  id: string
  name: string
  gender?: "female" | "male"
  /** The language or accent that the voice was made for, such as "en-US". */
  language?: string
  description?: string
  /** A sample that the service offers. */
  previewUrl?: string
  /** The user made it in an account of their own. */
  own?: boolean
}

export interface EngineModel {
  id: string
  label: string
}

/** What reads text aloud: a model on this machine, or a service that the user has an account with. */
export interface Engine {
  id: EngineId
  label: string
  kind: "local" | "cloud"
  /** One line, for people and agents. */
  summary: string
  /** Null where it reads whatever language a text is in. */
  languages: readonly string[] | null
  /** The model that a local engine downloads. */
  manifest?: ModelManifest
  /** The first is the default. */
  models?: readonly EngineModel[]
  /** A cheaper one for drafts. */
  draftModel?: string
  /** Those that are known without asking the service. */
  voices?: readonly EngineVoice[]
  /** Empty where none is known before the user has chosen one. */
  defaultVoice: string
  /** The longest text that it reads in one request. */
  maxChars: number
  /** It performs `<laugh>`, `<breath>` and `<sigh>`. */
  expressions: boolean
  /** The speeds that it can read at, 1 being normal; null where it has only that. */
  speed: readonly [slowest: number, fastest: number] | null
  /** Where users get a key. */
  keyUrl?: string
  /** What the use of its sound requires. */
  rights(model?: string): AssetRights
}
