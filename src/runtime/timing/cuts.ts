// Clips that touch as they are written touch on screen: no frame between them stays empty, and none shows both.

import { CONTAINER_TAGS } from "../../shared/source/tags"
import { frameRateOf, type SceneNode } from "../scene/node"
import type { Span, Spans } from "./spans"

/**
 * Ends each clip on the very frame on which the next one starts, if they are written less than a frame apart. Rounded by
 * itself, an end can land beside it: sources state milliseconds, and a scene can have got another rate since its cuts were
 * made.
 */
export function joinCuts(clips: readonly SceneNode[], spans: Spans): void {
  if (clips.length < 2) return
  const starts = clips.flatMap((clip) => spans.get(clip) ?? []).sort((a, b) => a.written.start - b.written.start)
  const reach = 1 / frameRateOf(clips[0]!) - ROUNDED
  for (const clip of clips) {
    const span = spans.get(clip)
    if (!span || span.open || !(span.end < Infinity)) continue
    const cut = nearestStart(starts, span, span.written.end, reach)
    if (cut !== undefined && Math.abs(cut - span.end) > 1e-9) endAt(clip, cut, spans)
  }
}

/** Sums of times that sources round lie up to this much closer than they are. */
const ROUNDED = 0.0025

/** Where the clip starts that is written to start closest to that end. One closer to the start of `span` isn't behind it. */
function nearestStart(starts: readonly Span[], span: Span, end: number, reach: number): number | undefined {
  let low = 0
  for (let high = starts.length; low < high; ) {
    const middle = (low + high) >> 1
    if (starts[middle]!.written.start <= end - reach) low = middle + 1
    else high = middle
  }
  let nearest: Span | undefined
  for (let i = low; i < starts.length && starts[i]!.written.start < end + reach; i++) {
    const next = starts[i]!
    if (next.start < span.start - 1e-9 || distance(next, span.written.start) <= distance(next, end)) continue
    if (!nearest || distance(next, end) < distance(nearest, end)) nearest = next
  }
  return nearest?.start
}

const distance = (span: Span, time: number) => Math.abs(span.written.start - time)

/** What ends a container ends with it. */
function endAt(clip: SceneNode, end: number, spans: Spans): void {
  const span = spans.get(clip)!
  const before = span.end
  spans.tie(clip)
  span.end = end
  if (!CONTAINER_TAGS.has(clip.tag)) return
  const inside = (time: number) => (time - span.origin) * span.rate
  for (const child of clip.nodeChildren()) {
    const inner = spans.get(child)
    if (inner && (inner.open || Math.abs(inner.end - inside(before)) < 1e-6)) endAt(child, inside(end), spans)
  }
}
