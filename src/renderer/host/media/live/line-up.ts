import type { SceneNode } from "../../../../runtime/scene/node"
import type { Span, Spans } from "../../../../runtime/timing/spans"

export interface TimedNode {
  node: SceneNode
  span: Span
}

/** The children of a container by their starts, so that playback looks only at the few near the playhead. */
class LineUp {
  readonly #children: TimedNode[]
  /** A binary tree: the end of each child, and above them the latest end below. */
  readonly #ends: Float64Array
  readonly #leaves: number

  constructor(container: SceneNode, spans: Spans) {
    this.#children = container
      .nodeChildren()
      .flatMap((node) => {
        const span = spans.get(node)
        return span ? { node, span } : []
      })
      .sort((a, b) => a.span.start - b.span.start)
    this.#leaves = 2 ** Math.ceil(Math.log2(Math.max(1, this.#children.length)))
    this.#ends = new Float64Array(2 * this.#leaves).fill(Number.NEGATIVE_INFINITY)
    for (const [i, { span }] of this.#children.entries()) this.#ends[this.#leaves + i] = span.end
    for (let i = this.#leaves - 1; i > 0; i--) this.#ends[i] = Math.max(this.#ends[2 * i]!, this.#ends[2 * i + 1]!)
  }

  /** Those that end after one time and start no later than another. */
  near(endAfter: number, startBy: number): TimedNode[] {
    const found: TimedNode[] = []
    const ahead = [1]
    for (let i = ahead.pop(); i !== undefined; i = ahead.pop()) {
      if (!(this.#ends[i]! > endAfter)) continue
      if (i < this.#leaves) ahead.push(2 * i + 1, 2 * i)
      else {
        const child = this.#children[i - this.#leaves]!
        // All others start even later.
        if (child.span.start > startBy) break
        found.push(child)
      }
    }
    return found
  }
}

const lineUps = new WeakMap<Spans, Map<SceneNode, LineUp>>()

/** Made once for each resolution of the composition's times. */
export function lineUpOf(container: SceneNode, spans: Spans): LineUp {
  const known = lineUps.get(spans) ?? new Map<SceneNode, LineUp>()
  lineUps.set(spans, known)
  const lineUp = known.get(container) ?? new LineUp(container, spans)
  known.set(container, lineUp)
  return lineUp
}
