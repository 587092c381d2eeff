import type { AudioClip } from "../../../shared/export/plan"
import { MIX_RATE } from "../../media/sound/sound-reader"
import { audibleEdges } from "./clip-edges"
import { type Heard, hear, lufsBetween, measuringSignal } from "./levels"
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
  const bedClips = beds.map((i) => clips[i]!)
  const check = new MixMeter(audibleEdges(clips))
  const ended = new AbortController()
  const until = AbortSignal.any([measuringSignal(duration, signal), ended.signal])
  async function* heard() {
    for await (const piece of mixSound(clips, duration, until)) {
      check.push(piece)
      onProgress(Math.min(1, check.duration / Math.max(1 / MIX_RATE, duration)))
      yield piece
    }
  }
  try {
    const [whole, alone] = await Promise.all([hear(heard(), until), hearAlone(bedClips, until)])
    return {
      issues: check.issues(whole.lufs),
      peakDb: check.peakDb,
      lufs: whole.lufs,
      beds: beds.map((clip, i) => ({ clip, lufs: alone[i]!, mixLufs: lufsDuring(whole, clips[clip]!) })),
    }
  } finally {
    // Where one of the two has failed, the other has nobody to listen for.
    ended.abort()
  }
}

/** Hears the clips one after another: a program of its own for each would take longer to start than to listen. */
async function hearAlone(clips: readonly AudioClip[], until: AbortSignal): Promise<(number | null)[]> {
  if (clips.length === 0) return []
  let duration = 0
  const row = clips.map((clip) => {
    const at = duration
    // Each has a second for itself behind it, so none goes on where another ends.
    duration = Math.ceil(at + clip.duration) + 1
    return { ...clip, at }
  })
  const heard = await hear(mixSound(row, duration, until), until)
  return row.map((clip) => lufsDuring(heard, clip))
}

function lufsDuring(heard: Heard, clip: AudioClip): number | null {
  const { first, end } = clipFrames(clip)
  return lufsBetween(heard, first / MIX_RATE, end / MIX_RATE)
}
