import { clamp } from "../../shared/numbers"
import { EDGE } from "../../shared/time"
import { frameRateOf, type SceneNode } from "../scene/node"
import { clocks, inSpan, type Spans } from "../timing/spans"

/** The times inside a node at one moment, and how fast they run. */
export type Clock = ReturnType<typeof clocks> & { rate: number }

/** Nothing while the node doesn't play. One that is held shows its first or last frame then. */
export function clockOf(spans: Spans, node: SceneNode, time: number, isHeld = false): Clock | undefined {
  const span = spans.get(node)
  if (!span) return undefined
  const held = () => clamp(time, span.start, Math.max(span.start, lastFrame(span.end, frameRateOf(node))))
  const inside = inSpan(span, isHeld ? held() : time)
  return inside === null ? undefined : { ...clocks(span, inside), rate: span.rate }
}

/** The frame before an end. A moment just before the end isn't it: readers of footage look a bit past the time asked. */
const lastFrame = (end: number, fps: number) => (end < Infinity ? Math.ceil((end - EDGE) * fps - 1) / fps : end)
