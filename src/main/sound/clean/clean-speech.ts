import { mkdtemp, rm, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { extname, join } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { heardPlace } from "../../../shared/media/probe"
import { audioEncoderArgs } from "../../export/codec/audio-encoder"
import { ffmpegPath, lastLines, type RunResult, run } from "../../media/ffmpeg"
import { probe } from "../../media/probe"
import type { Tell } from "../../processes/work"
import { findLag } from "./find-lag"
import { type Levels, measureLevels } from "./levels"

// Cleans the speech of a recording into a new file: noise out, an even and present voice, a steady loudness. Pictures
// are taken over as they are, and the sound stays in place to the sample.

export interface CleaningWishes {
  /** "light" leaves a little of the room. */
  denoise: "off" | "light" | "full"
  /** Evens and brightens the voice. */
  voice: boolean
  /** LUFS; null keeps the level. */
  loudness: number | null
}

export const DEFAULT_CLEANING: CleaningWishes = { denoise: "full", voice: true, loudness: -16 }

export type CleaningStage = "decoding" | "denoising" | "measuring" | "writing"

export interface CleaningTools {
  /** Takes the noise out of a raw sound: one channel of 16 bits at 48 kHz. */
  denoise(
    input: string,
    output: string,
    options: {
      attenuationLimitDb?: number
      signal?: AbortSignal
      tell: Tell
    },
  ): Promise<unknown>
  signal?: AbortSignal
  onProgress?(stage: CleaningStage, done: number, total: number): void
}

export interface CleanedFile {
  type: "video" | "audio"
  /** Seconds. */
  duration: number
  before: Levels
  after: Levels
  /** Tracks behind the first, which are left out. */
  droppedTracks: number
}

const SAMPLE_RATE = 48_000
const RAW = ["-f", "s16le", "-ar", String(SAMPLE_RATE), "-ac", "1"]
const LIGHT_LIMIT_DB = 12
const SHORTEST_BYTES = 2 * (SAMPLE_RATE / 10)
const STEP_TIMEOUT_MS = 6 * 3_600_000

const VOICE_FILTERS = [
  "highpass=f=80:poles=2",
  // Less of the room's boom, more of the words.
  "equalizer=f=300:t=q:w=1:g=-2",
  "equalizer=f=4000:t=q:w=1.2:g=2",
  "deesser=i=0.4:m=0.5:f=0.5:s=o",
  "acompressor=threshold=-20dB:ratio=3:attack=10:release=150:makeup=2:knee=4",
]
/** Loudness is measured as it will be heard, from both sides. */
const TO_STEREO = "pan=stereo|c0=c0|c1=c0"

const INDEX_FIRST = new Set([".mp4", ".mov", ".m4v", ".m4a"])

export async function cleanSpeech(
  source: string,
  output: string,
  { denoise, voice, loudness }: CleaningWishes,
  tools: CleaningTools,
): Promise<CleanedFile> {
  const { signal, onProgress = () => {} } = tools
  const { name, type, duration = 0, tracks } = await probe(source, signal)
  const sounds = tracks.filter((track) => track.type === "audio").length
  if (sounds === 0) throw new Failure("not-found", `${name} has no sound to clean`)
  const call = (args: readonly string[]) =>
    run(ffmpegPath(), ["-hide_banner", "-nostdin", ...args], { signal, timeoutMs: STEP_TIMEOUT_MS })

  const folder = await mkdtemp(join(tmpdir(), "pelmor-enhance-"))
  try {
    onProgress("decoding", 0, 1)
    let sound = join(folder, "in.raw")
    // Sound that begins later than the picture gets silence in front, so it stays where it was.
    const placed = ["-map", `0:a:${heardPlace(tracks)}`, "-af", `aresample=${SAMPLE_RATE}:async=1:first_pts=0`]
    const decoded = await call(["-i", source, ...placed, ...RAW, sound])
    if (decoded.code !== 0) throw failed(`ffmpeg could not read the sound of ${name}`, decoded)
    const { size } = await stat(sound)
    if (size < SHORTEST_BYTES) throw invalidInput(`${name} has less than a tenth of a second of sound`)
    const before = await measureLevels([...RAW, "-i", sound], signal)

    const filters: string[] = []
    if (denoise !== "off") {
      const clean = join(folder, "clean.raw")
      await tools.denoise(sound, clean, {
        ...(denoise === "light" && { attenuationLimitDb: LIGHT_LIMIT_DB }),
        signal,
        tell: ({ done = 0, total = 0 }) => onProgress("denoising", done, total),
      })
      filters.push(...shiftBack(await findLag(sound, clean)))
      sound = clean
    }

    filters.push(...(voice ? VOICE_FILTERS : []), TO_STEREO)
    if (loudness !== null) {
      onProgress("measuring", 0, 1)
      const first = [...filters, loudnessFilter(loudness)].join(",")
      const { stderr } = await call([...RAW, "-i", sound, "-af", first, "-f", "null", "-"])
      const measured = parseLoudnorm(stderr)
      // Silence has no loudness, and stays as it is. The filter itself works at a higher rate.
      if (measured && Number.isFinite(Number(measured.input_i))) {
        filters.push(loudnessFilter(loudness, measured), `aresample=${SAMPLE_RATE}`)
      }
    }

    // Clips that play to the end of the file keep their length. What is decoded is often longer, as encoders fill their last
    // block.
    const samples = duration > 0 ? Math.round(duration * SAMPLE_RATE) : size / 2
    filters.push(`apad=whole_len=${samples}`, `atrim=end_sample=${samples}`)

    onProgress("writing", 0, 1)
    const isVideo = type === "video"
    const extension = extname(output).toLowerCase()
    const written = await call([
      "-y",
      ...(isVideo ? ["-i", source] : []),
      ...[...RAW, "-i", sound],
      ...["-filter_complex", `[${isVideo ? 1 : 0}:a]${filters.join(",")}[sound]`],
      ...(isVideo ? ["-map", "0:v", "-c:v", "copy", "-map_metadata", "0"] : []),
      ...["-map", "[sound]", ...(await encoderFor(extension))],
      ...(INDEX_FIRST.has(extension) ? ["-movflags", "+faststart"] : []),
      output,
    ])
    if (written.code !== 0) throw failed(`ffmpeg could not write ${output}`, written)
    const after = await measureLevels(["-i", output], signal)
    return { type: isVideo ? "video" : "audio", duration, before, after, droppedTracks: sounds - 1 }
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

/** Puts a sound back that lies some samples behind its place, or before it. */
function shiftBack(lag: number): string[] {
  if (lag === 0) return []
  return lag > 0 ? [`atrim=start_sample=${lag}`, "asetpts=PTS-STARTPTS"] : [`adelay=${-lag}S`]
}

const failed = (what: string, { stderr, code }: RunResult) =>
  new Failure("failed", `${what}: ${lastLines(stderr, 1) || `exit ${code}`}`)

async function encoderFor(extension: string): Promise<string[]> {
  // Other encoders begin with a pause, for which Matroska would move the pictures.
  if (extension === ".flac" || extension === ".mkv") return ["-c:a", "flac", "-ar", String(SAMPLE_RATE)]
  if (extension === ".webm") return audioEncoderArgs("opus", 256_000, SAMPLE_RATE)
  return audioEncoderArgs("aac", 320_000, SAMPLE_RATE)
}

/** What the loudness filter tells after its first pass, as it writes it. */
type Measured = Partial<Record<string, string>>

function loudnessFilter(target: number, measured?: Measured): string {
  const filter = `loudnorm=I=${target}:TP=-1.5:LRA=11`
  if (!measured) return `${filter}:print_format=json`
  const { input_i, input_tp, input_lra, input_thresh, target_offset } = measured
  return `${filter}:measured_I=${input_i}:measured_TP=${input_tp}:measured_LRA=${input_lra}:measured_thresh=${input_thresh}:offset=${target_offset}:linear=true:print_format=json`
}

function parseLoudnorm(log: string): Measured | null {
  const [start, end] = [log.lastIndexOf("{"), log.lastIndexOf("}")]
  if (start < 0 || end < start) return null
  try {
    return JSON.parse(log.slice(start, end + 1))
  } catch {
    return null
  }
}
