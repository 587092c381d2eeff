// Where the nodes of a composition sit in time, and the times inside one of them.

import { clamp } from "../../shared/numbers"
import { EDGE, snapToFrame, timeProp } from "../../shared/time"
import type { Part } from "../scene/keep"
import { CutPart, isClipPath, type Props, type SceneNode } from "../scene/node"
import { withAncestors } from "../scene/world"

/** The time of one node, in seconds on its parent's clock. */
export type Span = {
  start: number
  /** Not part of the span any more. Infinite while only a holder can end it. */
  end: number
  /** Where the node's own clock is zero; a container's children are timed by that clock. */
  origin: number
  /** How fast the node's clock runs against its parent's. */
  rate: number
  /** The source moment shown at `start`. */
  sourceIn: number
  /** Its pictures are so many seconds further into its source, or behind if below 0, and all from this part of it. */
  pictures?: { lead: number; from: number; to: number }
  /** The node has no end of its own and lasts as long as what holds it. */
  open?: boolean
  /** The facts of the node's file were not known, or where it is synced to, so that the span can change. */
  pending?: boolean
  /** Only its file ends the node, and how long that is can't be known now. */
  guessed?: boolean
  /** Nothing ended the node, so that it took the default length. */
  defaulted?: boolean
  /** The same times before they were put on frames. */
  written: Written
}

/** Seconds as they are written, or as they add up. They may lie between frames. */
export interface Written {
  start: number
  end: number
  sourceIn: number
  /** Pictures a second of what plays. */
  footage?: number
}

/** What captions show of the clip that they follow. `key` is the same for the same parts at the same rate. */
export type Followed = { parts: readonly Part[]; rate: number; key: string }

/** One resolution of a world. Drawing, sound, export and the timeline read the same one, so that they agree on cuts. */
export class Spans {
  readonly #spans: Map<SceneNode, Span>
  /** Nodes whose time derives from more than themselves and what stands in them: any change can move them. */
  readonly #tied = new Set<SceneNode>()
  /** Length of each scene in seconds. */
  readonly sceneDuration = new Map<SceneNode, number>()
  /** Clips that `syncTo` or `follow` could not place. */
  readonly issues: { node: SceneNode; message: string }[] = []
  /** Clips that `syncTo` placed, with what was measured. */
  readonly synced = new Map<SceneNode, { to: SceneNode; offset: number; confidence: number }>()
  readonly followed = new Map<SceneNode, Followed>()

  /**
   * Starts from the resolution before, which is used up, without what can be another time since these nodes changed: a
   * clock step then costs what it moves, not what the world holds.
   */
  constructor(before?: Spans, changed: Iterable<SceneNode> = []) {
    this.#spans = before ? before.#spans : new Map()
    if (!before) return
    for (const node of withAncestors([...changed, ...before.#tied])) {
      // What stands in a rect that clips has no time.
      if (isClipPath(node)) for (const below of node.walk()) this.#spans.delete(below)
      this.#spans.delete(node)
    }
  }

  get(node: SceneNode): Span | undefined {
    return this.#spans.get(node)
  }

  set(node: SceneNode, span: Span): void {
    this.#spans.set(node, span)
    if (isTied(node)) this.#tied.add(node)
  }

  /** The node's time derives from more than itself and what stands in it. */
  tie(node: SceneNode): void {
    this.#tied.add(node)
  }

  /** Lets go of all that stands below a node, to resolve it anew. */
  forget(holder: SceneNode): void {
    for (const node of holder.walk()) this.#spans.delete(node)
  }

  /** Adds an issue, unless the node has one already: the first says what to mend. */
  report(node: SceneNode, message: string): void {
    if (!this.issues.some((issue) => issue.node === node)) this.issues.push({ node, message })
  }
}

/** A part goes by its clip, and captions and what is synced by another one. */
function isTied(node: SceneNode): boolean {
  return node instanceof CutPart || node.tag === "captions" || (node.props.syncTo ?? null) !== null
}

/** The second of its source that a clip is at by what is written, at a time of its parent's clock. */
export const writtenSource = ({ written, rate }: Span, time: number) => written.sourceIn + (time - written.start) * rate

/** The time if it falls in the span, else null. One that is a hair early is moved onto the start. */
export function inSpan(span: Span, time: number): number | null {
  return time < span.start - EDGE || time >= span.end - EDGE ? null : Math.max(time, span.start)
}

/** The clocks inside a node at a time of its parent's clock. */
export function clocks(span: Span, time: number) {
  const u = time - span.start
  const local = u * span.rate + span.sourceIn
  const { pictures } = span
  return {
    /** Seconds since the node started. */
    u,
    /** Seconds of its source, which sound and keyframes go by. */
    local,
    /** The second of its source whose picture shows. */
    pictured: pictures ? clamp(local + pictures.lead, pictures.from, pictures.to) : local,
    /** What its children see. */
    child: (time - span.origin) * span.rate,
    duration: span.end - span.start,
  }
}

/** Where a Lottie's clock lands in its file: held at the end of its trim, or going round in it. */
export function lottieTime(local: number, props: Props, duration: number, fps: number): number {
  const from = timeProp(props.sourceIn, fps) ?? 0
  const to = Math.min(timeProp(props.sourceOut, fps) ?? duration, duration)
  const length = to - from
  if (!props.loop || length <= 0) return Math.min(local, to)
  return from + ((((local - from) % length) + length) % length)
}

/** How long an image sequence lasts. */
export function sequenceDuration(frames: number, frameRate: unknown, fps: number): number {
  return snapToFrame(frames / (typeof frameRate === "number" && frameRate > 0 ? frameRate : 30), fps)
}
