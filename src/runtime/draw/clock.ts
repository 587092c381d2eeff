import { clamp } from "../../shared/numbers"
import type { SceneNode } from "../scene/node"
import { clocks, inSpan, type Spans } from "../timing/spans"

/** The times inside a node at one moment, and how fast they run. */
export type Clock = ReturnType<typeof clocks> & { rate: number }

/** Just inside a span's end, where its last frame still shows. */
const LAST_MOMENT = 0.0001

/** Nothing while the node doesn't play. One that is held shows its first or last frame then. */
export function clockOf(spans: Spans, node: SceneNode, time: number, isHeld = false): Clock | undefined {
  const span = spans.get(node)
  if (!span) return undefined
  const inside = inSpan(span, isHeld ? clamp(time, span.start, span.end - LAST_MOMENT) : time)
  return inside === null ? undefined : { ...clocks(span, inside), rate: span.rate }
}
