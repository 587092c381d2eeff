import { basename } from "node:path"
import type { AudioClip } from "../../../shared/export/plan"
import { round } from "../../../shared/numbers"
import { idOf } from "../../../shared/source/address"
import { log } from "../../log/log"
import { listenTo } from "./listen"
import type { BedReading } from "./meter-mix"
import type { MixIssue } from "./mix-meter"

// Before anything is exported: would a listener hear what the mix holds?

const BED_MIN_S = 5
const MAX_BEDS = 16
/** A bed less far under the mix is most of what is heard, not a bed under a voice. */
const BED_UNDER_MIX_LU = 3
/** Nobody hears a bed so far down, and where one belongs. */
const BURIED_LU = 25
const BED_UNDER_LU = 18

interface MixCheck {
  issues: MixIssue[]
  peakDb: number
  lufs: number | null
  beds: { clip: string; lufs: number | null; mixLufs: number }[]
}

export async function checkMix(clips: readonly AudioClip[], duration: number, signal?: AbortSignal): Promise<MixCheck> {
  const { issues, peakDb, lufs, beds } = await weigh(clips, duration, signal)
  const heard = beds.filter(isUnderMix).map((bed) => ({ ...bed, clip: clips[bed.clip]! }))
  const buried = heard.filter(({ lufs, mixLufs }) => distance(lufs, mixLufs) >= BURIED_LU)
  return {
    issues: [...issues, ...buried.map(({ clip, lufs, mixLufs }) => buriedIssue(clip, lufs, mixLufs))],
    peakDb,
    lufs,
    beds: heard.map((bed) => ({ ...bed, clip: displayName(bed.clip) })),
  }
}

async function weigh(clips: readonly AudioClip[], duration: number, signal?: AbortSignal) {
  const beds = bedCandidates(clips)
  try {
    return await listenTo({ clips, duration, beds }, signal)
  } catch (error) {
    if (signal?.aborted || beds.length === 0) throw error
    const why = (error as Error).message
    log("warn", `[check] could not weigh the beds, so the mix is measured without them: ${why}`)
    return listenTo({ clips, duration }, signal)
  }
}

/** The clips that may be music under something else: those that the most clips play over, then the longest. */
function bedCandidates(clips: readonly AudioClip[]): number[] {
  return [...clips.entries()]
    .filter(([, { duration }]) => duration >= BED_MIN_S)
    .map(([i, clip]) => {
      const overlaps = clips.map((other) => (other === clip ? 0 : overlap(clip, other))).filter((length) => length > 0)
      return { i, clip, count: overlaps.length, covered: overlaps.reduce((sum, length) => sum + length, 0) }
    })
    .filter(({ clip, covered }) => covered >= clip.duration / 2)
    .sort((a, b) => b.count - a.count || b.clip.duration - a.clip.duration)
    .slice(0, MAX_BEDS)
    .map(({ i }) => i)
}

function overlap(a: AudioClip, b: AudioClip): number {
  return Math.min(a.at + a.duration, b.at + b.duration) - Math.max(a.at, b.at)
}

function isUnderMix(bed: BedReading): bed is BedReading & { mixLufs: number } {
  return bed.mixLufs !== null && distance(bed.lufs, bed.mixLufs) >= BED_UNDER_MIX_LU
}

/** How far a bed lies under the mix; a silent one lies infinitely far. */
function distance(lufs: number | null, mixLufs: number): number {
  return lufs === null ? Number.POSITIVE_INFINITY : mixLufs - lufs
}

function buriedIssue(clip: AudioClip, lufs: number | null, mixLufs: number): MixIssue {
  const under = distance(lufs, mixLufs)
  const [level, far, advice] =
    lufs === null
      ? ["silent", "far", "check its volume and mute"]
      : [
          `about ${round(lufs, 1)} LUFS`,
          `${round(under, 1)} LU`,
          `raise it by about ${Math.round(under - BED_UNDER_LU)} dB`,
        ]
  return {
    code: "audio-bed-buried",
    severity: "warning",
    message: `${displayName(clip)} plays ${level}, ${far} under the mix (${round(mixLufs, 1)} LUFS while it plays), so nobody will hear it. A bed under a voice sits about 15 to 20 LU down: ${advice} (its volume, or every value of its volume keyframes; audio_duck sets them from the voice's loudness), or remove it.`,
    ranges: [[round(clip.at, 2), round(clip.at + clip.duration, 2)]],
  }
}

/** The element's id, or the file's name where it has none. */
function displayName({ source, path }: AudioClip): string {
  return (source && idOf(source)) || basename(path)
}
