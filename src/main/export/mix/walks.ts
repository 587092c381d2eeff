import { KEPT_S, type SoundSource, seeksExactly } from "../../media/sound/sound-reader"

export interface SourcedClip extends SoundSource {
  /** Seconds in the mix. */
  at: number
  duration: number
  /** Seconds in the file. */
  sourceStart: number
}

/** The clips that one decoder serves as it walks forward through their file, in the order in which they begin. */
export interface SoundWalk<Clip extends SourcedClip> {
  clips: Clip[]
  /** What they cover of the file, in seconds. */
  start: number
  end: number
  /** When the last one ends in the mix. */
  until: number
}

/** Times that differ by less are the same, and so are speeds. */
export const SAME_TIME_S = 0.0001
export const SAME_RATE = 1e-6

/** To open a long recording takes as long as to decode a minute of it. */
const SHORT_GAP_S = 60

/**
 * As few walks as will do, in the order in which they begin: a talk is opened once, however many pauses were cut out of
 * it, and so is a sound effect that is heard again and again.
 */
export function soundWalks<Clip extends SourcedClip>(clips: readonly Clip[]): SoundWalk<Clip>[] {
  const walks: SoundWalk<Clip>[] = []
  for (const clip of clips.toSorted((a, b) => a.at - b.at)) {
    const walk = walks.findLast((walk) => isOnTheWay(walk, clip))
    const own = {
      start: clip.sourceStart,
      end: clip.sourceStart + clip.duration * clip.rate,
      until: clip.at + clip.duration,
    }
    if (!walk) {
      walks.push({ clips: [clip], ...own })
      continue
    }
    walk.clips.push(clip)
    walk.start = Math.min(walk.start, own.start)
    walk.end = Math.max(walk.end, own.end)
    walk.until = Math.max(walk.until, own.until)
  }
  return walks
}

function isOnTheWay<Clip extends SourcedClip>(walk: SoundWalk<Clip>, clip: Clip): boolean {
  const { path, rate } = walk.clips[0]!
  if (clip.path !== path || Math.abs(clip.rate - rate) > SAME_RATE) return false
  const gap = clip.sourceStart - walk.end
  const pause = clip.at - walk.until
  if (Math.max(gap, pause) > SHORT_GAP_S && seeksExactly(path)) return false
  const isAhead = gap > -SAME_TIME_S && pause > -SAME_TIME_S
  const end = Math.max(walk.end, clip.sourceStart + clip.duration * rate)
  return isAhead || end - Math.min(walk.start, clip.sourceStart) <= KEPT_S * rate
}
