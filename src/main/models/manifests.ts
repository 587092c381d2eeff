import { readFileSync } from "node:fs"
import { appEnv } from "../../shared/env"
import published from "./published.json"

// The models that the app runs on this machine. None comes with it: each is downloaded when it is first needed, or when
// a person asks for it, from an address that always gives the same bytes.

export interface ModelFile {
  /** The path in the model's folder. The server may call it otherwise. */
  name: string
  /** For a file out of an archive, the archive's. Empty for a model that can't be downloaded yet. */
  url: string
  bytes: number
  /** Without one, the first whole file that comes decides. */
  sha256?: string
}

export type ModelArchive = Required<Omit<ModelFile, "name">>

export interface ModelManifest {
  /** Also where its folder is among the models. */
  id: string
  label: string
  /** The SPDX identifier of the weights' licence. */
  license: string
  files: ModelFile[]
  /** A `.tar.bz2` with all files in one folder, for a model that is published only so. */
  archive?: ModelArchive
}

/** The files of models, by id. */
export type Published = Record<
  string,
  { archive?: ModelArchive; files: (Omit<ModelFile, "url"> & Partial<Pick<ModelFile, "url">>)[] }
>

/** The only licences under which models are downloaded: all allow commercial work. */
export const PERMITTED_LICENSES: readonly string[] = ["MIT", "Apache-2.0", "CC-BY-4.0", "OpenRAIL-M"]

/** All models. */
export const MANIFESTS: ModelManifest[] = []

function model(id: string, label: string, license: string): ModelManifest {
  const manifest = { id, label, license, files: [] }
  MANIFESTS.push(manifest)
  return manifest
}

export const PARAKEET = model("parakeet-tdt-0.6b-v2-int8", "Parakeet speech recognition (about 660 MB)", "CC-BY-4.0")
export const WAV2VEC2 = model("wav2vec2-base-960h-quantized", "wav2vec2 word timing (about 95 MB)", "Apache-2.0")
export const SUPERTONIC = model("supertonic-3-tts-int8-2026-05-11", "Supertonic 3 voices (about 130 MB)", "OpenRAIL-M")
export const KOKORO = model("kokoro-int8-multi-lang-v1_0", "Kokoro voices (about 130 MB)", "Apache-2.0")
export const DPDFNET = model("dpdfnet2-48khz-hr", "Speech de-noising (about 11 MB)", "Apache-2.0")
export const TAGGING = model(
  "zipformer-small-audio-tagging-2024-04-15-int8",
  "Sound recognition (about 27 MB)",
  "Apache-2.0",
)
export const YUNET = model("yunet-2023mar", "Face detection (about 230 KB)", "MIT")
export const WHISPER_BASE = model("whisper-base-int8", "Whisper base, 99 languages (about 160 MB)", "MIT")
export const WHISPER_SMALL = model("whisper-small-int8", "Whisper small, 99 languages (about 375 MB)", "MIT")
export const SILERO_VAD = model("silero-vad-v5", "Silero speech detection (about 2 MB)", "MIT")
export const PYANNOTE_SEGMENTATION = model(
  "pyannote-segmentation-3-0-int8",
  "pyannote speaker turns (about 2 MB)",
  "MIT",
)
export const CAMPPLUS = model(
  "3dspeaker-campplus-zh-en-common-advanced",
  "CAM++ speaker voices (about 28 MB)",
  "Apache-2.0",
)
export const FOOTAGE = model("jina-clip-v1-int8", "Footage search (about 225 MB)", "Apache-2.0")

export const SAM2_TINY = model("sam2/sam2.1-tiny-fp16", "SAM 2.1 Tiny", "Apache-2.0")
export const SAM2_SMALL = model("sam2/sam2.1-small-fp16", "SAM 2.1 Small", "Apache-2.0")
export const SAM2_BASE = model("sam2/sam2.1-base-plus-fp16", "SAM 2.1 Base", "Apache-2.0")
export const SAM2_LARGE = model("sam2/sam2.1-large-fp16", "SAM 2.1 Large", "Apache-2.0")

export const WHISPER = { base: WHISPER_BASE, small: WHISPER_SMALL }
export type WhisperModel = keyof typeof WHISPER

/** Tells speakers apart. */
export const DIARIZATION = [PYANNOTE_SEGMENTATION, CAMPPLUS]

/** What is for languages and speakers. Both packs detect speech, so that tells nothing. */
export const LANGUAGES_ONLY: readonly ModelManifest[] = [WHISPER_BASE, WHISPER_SMALL, ...DIARIZATION]

/** Every language, and speakers. */
export const LANGUAGE_PACK = [WHISPER_BASE, SILERO_VAD, ...DIARIZATION]

/** Has models come from where these say. Tests bring small ones, which do the same. */
export function publish(models: Published): void {
  for (const manifest of MANIFESTS.filter(({ id }) => Object.hasOwn(models, id))) {
    const { archive, files } = models[manifest.id]!
    manifest.archive = archive
    manifest.files = files.map((file) => ({ ...file, url: file.url ?? archive?.url ?? "" }))
  }
}

publish(published)
const elsewhere = appEnv("MODELS")
if (elsewhere) publish(JSON.parse(readFileSync(elsewhere, "utf8")))
