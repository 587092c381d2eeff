import type { AudioClip } from "../../../shared/export/plan"
import { MIX_RATE } from "../../media/sound/sound-reader"
import { audibleEdges } from "./clip-edges"
import { LOUDNESS_FILTER, measuringSignal, meterLog, namedLoudness } from "./levels"
import { clipFrames, mixSound } from "./mix"
import { type MixIssue, MixMeter } from "./mix-meter"

/** What one listen to a mix finds. */
export interface MixReading {
  issues: MixIssue[]
  /** The highest sample, in dBFS. */
  peakDb: number
  /** Integrated loudness; null for silence. */
  lufs: number | null
  beds: BedReading[]
}

export interface BedReading {
  /** The clip's place in the list. */
  clip: number
  /** The bed by itself. */
  lufs: number | null
  /** Everything while the bed plays. */
  mixLufs: number | null
}

export interface MixOrder {
  clips: readonly AudioClip[]
  duration: number
  /** The clips to weigh against the rest, by their places in the list. */
  beds?: readonly number[]
}

export async function meterMix(
  { clips, duration, beds = [] }: MixOrder,
  signal?: AbortSignal,
  onProgress: (done: number) => void = () => {},
): Promise<MixReading> {
  const check = new MixMeter(audibleEdges(clips))
  const until = measuringSignal(duration, signal)
  async function* heard() {
    for await (const piece of mixSound(clips, duration, until)) {
      check.push(piece)
      onProgress(Math.min(1, check.duration / Math.max(1 / MIX_RATE, duration)))
      yield piece
    }
  }
  const graph = meters(beds.map((i) => clips[i]!)).join(";")
  const log = await meterLog(["-filter_complex", graph, "-map", "[mix]"], until, heard())

  const lufs = namedLoudness(log, "mix")
  const readings: BedReading[] = []
  for (const [i, clip] of beds.entries()) {
    readings.push({ clip, lufs: await lufsAlone(clips[clip]!, signal), mixLufs: namedLoudness(log, `span${i}`) })
  }
  return { issues: check.issues(lufs), peakDb: check.peakDb, lufs, beds: readings }
}

async function lufsAlone(clip: AudioClip, signal?: AbortSignal): Promise<number | null> {
  const until = measuringSignal(clip.duration, signal)
  const mix = mixSound([{ ...clip, at: 0 }], clip.duration, until)
  return namedLoudness(await meterLog(["-af", meter("alone")], until, mix), "alone")
}

const meter = (name: string) => LOUDNESS_FILTER.replace("ebur128", `ebur128@${name}`)

/** Hears the whole mix and, for each bed, the mix while it plays. */
function meters(beds: readonly AudioClip[]): string[] {
  return [
    `[0:a]asplit=${beds.length + 1}[whole]${beds.map((_, i) => `[during${i}]`).join("")}`,
    `[whole]${meter("mix")}[mix]`,
    ...beds.map((bed, i) => {
      const { first, end } = clipFrames(bed)
      return `[during${i}]atrim=start_sample=${first}:end_sample=${end},${meter(`span${i}`)},anullsink`
    }),
  ]
}
