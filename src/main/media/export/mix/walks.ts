import { type SoundSource, seeksExactly } from "../../sound/sound-reader"

export interface SourcedClip extends SoundSource {
  /** Seconds in the mix. */
  at: number
  duration: number
  /** Seconds in the file. */
  sourceStart: number
}

/** Times that differ by less are the same. */
export const SAME_TIME_S = 0.0001
const SAME_RATE = 1e-6

/** To open a long recording takes as long as to decode a minute of it. */
const SHORT_GAP_S = 60

/**
 * The clips in the order in which they begin, together where one decoder can serve them as it walks forward through their
 * file: a talk is opened once, however many pauses were cut out of it.
 */
export function soundWalks<Clip extends SourcedClip>(clips: readonly Clip[]): Clip[][] {
  const walks: Clip[][] = []
  for (const clip of clips.toSorted((a, b) => a.at - b.at)) {
    const walk = walks.findLast((walk) => isOnTheWay(walk.at(-1)!, clip))
    if (walk) walk.push(clip)
    else walks.push([clip])
  }
  return walks
}

function isOnTheWay(last: SourcedClip, next: SourcedClip): boolean {
  const gap = gapBetween(last, next)
  if (!gap || gap.mix <= -SAME_TIME_S || gap.file <= -SAME_TIME_S) return false
  return Math.max(gap.mix, gap.file) <= SHORT_GAP_S || !seeksExactly(next.path)
}

/** The seconds from the end of one clip to the start of another of the same sound, where that is what they are. */
export function gapBetween(last: SourcedClip, next: SourcedClip): { mix: number; file: number } | undefined {
  if (last.path !== next.path || Math.abs(last.rate - next.rate) > SAME_RATE) return undefined
  return {
    mix: next.at - last.at - last.duration,
    file: next.sourceStart - last.sourceStart - last.duration * last.rate,
  }
}
