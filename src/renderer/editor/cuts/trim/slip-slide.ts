// Edits of a clip between its neighbours: other media in its place, another place, or another speed.

import { clamp, round } from "../../../../shared/numbers"
import { neighbours } from "../clips/neighbours"
import { type Ctx, type Edge, headRoom, lengthOf, limited, near, speedOf, type Timed, tailRoom } from "../clips/timed"
import { Draft } from "../plan/draft"
import { blocked, nothing, type Plan, refuse, SYNC_HINT } from "../plan/plan"

/** The clip shows media from `delta` seconds of its file later. The plan's own delta is in those seconds too. */
export function planSlip(ctx: Ctx, clip: Timed, delta: number): Plan {
  const hint = blocked(clip)
  if (hint) return refuse(hint)
  if (!clip.slips) {
    return refuse(
      "Only video, audio, lottie, captions and image sequences can slip: nothing else has a source to move through.",
    )
  }
  // Other media would only move the clip to where that is in sync.
  if (clip.placed) return refuse(SYNC_HINT)
  const last = (clip.mediaLen ?? Infinity) - lengthOf(clip) * speedOf(clip)
  const sourceIn = clamp(clip.sourceIn + delta, 0, Math.max(0, last))
  if (near(sourceIn, clip.sourceIn)) return nothing()
  const draft = new Draft(ctx)
  draft.slip(clip, sourceIn)
  return draft.plan(sourceIn - clip.sourceIn)
}

/** The clip moves, and the clips that touch it give and take the time. */
export function planSlide(ctx: Ctx, clip: Timed, delta: number): Plan {
  const { prevEnd, nextStart, prev, next } = neighbours(ctx.clips, clip)
  const hint = blocked(clip, ...prev, ...next) ?? (clip.placed && SYNC_HINT)
  if (hint) return refuse(hint)
  const hasPicture = ({ lanes }: Timed) => lanes.some((lane) => lane.startsWith("V"))
  if (!hasPicture(clip) && [...prev, ...next].some(hasPicture)) {
    return refuse("The sound beside this one belongs to a video, whose picture would be trimmed too. Unlink it first.")
  }
  const frame = 1 / ctx.fps
  const lows = prev.length > 0 ? prev.map((each) => frame - lengthOf(each)) : [prevEnd - clip.start]
  const highs = next.length > 0 ? next.map((each) => lengthOf(each) - frame) : [nextStart - clip.end]
  const least = Math.max(...lows, ...next.map((each) => -headRoom(each)))
  const most = Math.min(...highs, ...prev.map(tailRoom))
  const by = limited(delta, least, most, ctx.fps)
  if (by === 0) return nothing()
  const draft = new Draft(ctx)
  for (const each of prev) draft.tail(each, each.end + by)
  draft.shift(new Map([[clip, by]]), ctx.clips)
  for (const each of next) draft.head(each, each.start + by)
  return draft.plan(by)
}

/** The slowest and the fastest that the preview can play media. */
const MIN_RATE = 0.0625
const MAX_RATE = 16

/** The same media in the time that the edge is dragged to. */
export function planStretch(ctx: Ctx, clip: Timed, edge: Edge, delta: number): Plan {
  const hint = blocked(clip)
  if (hint) return refuse(hint)
  if (clip.tag !== "video" && clip.tag !== "audio") return refuse("Only video and audio have a speed to change.")
  if (clip.placed) return refuse(SYNC_HINT)
  const { prevEnd, nextStart } = neighbours(ctx.clips, clip)
  const { start, end, scale } = clip
  const length = lengthOf(clip)
  const media = length * speedOf(clip)
  const shorter = length - Math.max(1 / ctx.fps, media / (MAX_RATE * scale))
  const longer = media / (MIN_RATE * scale) - length
  const by =
    edge === "in"
      ? limited(delta, Math.max(prevEnd - start, -longer), shorter, ctx.fps)
      : limited(delta, -shorter, Math.min(nextStart - end, longer), ctx.fps)
  if (by === 0) return nothing()
  const to = edge === "in" ? { start: start + by, end } : { start, end: end + by }
  const draft = new Draft(ctx)
  draft.stretch(clip, to, rateFor(media, lengthOf(to) * scale, ctx.fps))
  return draft.plan(by)
}

/** Four decimals do, but for long clips: where no `end` says it, the rate must lead to the right last frame. */
function rateFor(media: number, length: number, fps: number): number {
  for (let places = 4; ; places++) {
    const rate = round(media / length, places)
    if (places === 9 || Math.abs(media / rate - length) < 0.25 / fps) return clamp(rate, MIN_RATE, MAX_RATE)
  }
}
