// What a node is at a moment: its clocks, its props with all that moves them, and its box.

import { computed } from "../animation/computed"
import { type CaptionFrame, captionFrame } from "../captions/frame"
import type { Props, SceneNode } from "../scene/node"
import { layoutCaption, layoutElement } from "../text/element"
import type { TextLayout } from "../text/layout"
import { shownTranscript } from "../timing/follow"
import { type Box, boxMatrix, boxOf, type Size } from "./box"
import { type Clock, clockOf } from "./clock"
import type { Drawing } from "./drawing"

export interface NodeState extends Clock {
  props: Readonly<Props>
  box: Box
  /** The words of a text, and of captions while they show any. */
  layout?: TextLayout
  caption?: CaptionFrame
  /** With all words of a text, while an animation holds some of them back: people work on the text as a whole. */
  whole?: () => Pick<NodeState, "box" | "layout">
}

/** Nothing for a node that doesn't play at that time of its parent's clock. */
export function stateOf(drawing: Drawing, node: SceneNode, time: number, isHeld = false): NodeState | undefined {
  const clock = clockOf(drawing.spans, node, time, isHeld)
  if (!clock) return undefined
  const { props, reveal } = computed(node, clock.local, clock)
  if (node.tag === "text") {
    const { typed } = drawing
    const shown = typed?.node === node ? typed.text : reveal?.(node.textContent())
    const worded = (text?: string) => {
      const layout = layoutElement(drawing.ctx, node, props, clock.local, text)
      return { box: boxOf(node, props, layout), layout }
    }
    return { ...clock, props, ...worded(shown), ...(reveal && shown !== typed?.text && { whole: worded }) }
  }
  if (node.tag === "captions") return { ...clock, props, ...captionState(drawing, node, props, clock.local, reveal) }
  const box = boxOf(node, props)
  return {
    ...clock,
    props,
    box: node.tag === "group" ? groupBox(box, () => extentOf(drawing, node, clock.child)) : box,
  }
}

/** A group is as large as what it holds. That is measured once asked for: few groups are turned, scaled or cropped. */
function groupBox(box: Box, measure: () => Size): Box {
  let size: Size | undefined
  const measured = () => {
    size ??= measure()
    return size
  }
  return {
    ...box,
    get width() {
      return measured().width
    },
    get height() {
      return measured().height
    },
  }
}

function captionState(
  { ctx, media, spans, frameWidth, frameHeight }: Drawing,
  node: SceneNode,
  props: Readonly<Props>,
  local: number,
  reveal: ((text: string) => string) | undefined,
): Pick<NodeState, "box" | "layout" | "caption"> {
  const transcript = shownTranscript(node, media.transcript(node), spans)
  const caption = transcript && captionFrame(transcript, local, props, frameWidth, frameHeight)
  if (!caption) return { box: boxOf(node, props, { width: 0, height: 0 }) }
  const { x, y, width, height } = caption
  return {
    box: boxOf(node, { ...props, x, y, width, height }),
    layout: layoutCaption(ctx, caption, reveal?.(caption.text)),
    caption,
  }
}

/** Sequences in sequences that a group's size looks into. */
const DEEPEST = 8

/** Size of the rectangle around all that a group holds. What isn't on screen counts with its first or last frame. */
function extentOf(drawing: Drawing, group: SceneNode, time: number): Size {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  const include = (holder: SceneNode, now: number, depth: number) => {
    for (const child of holder.nodeChildren()) {
      if (child.props.hidden || child.tag === "adjustmentLayer" || child.tag === "audio") continue
      if (child.tag === "sequence") {
        const clock = depth < DEEPEST ? clockOf(drawing.spans, child, now, true) : undefined
        if (clock) include(child, clock.child, depth + 1)
        continue
      }
      const box = stateOf(drawing, child, now, true)?.box
      if (!box) continue
      const [a, b, c, d, e, f] = boxMatrix(box)
      const { width, height } = box
      // The corners, each as far from the box's own corner as its two sides lead.
      left = Math.min(left, e + Math.min(0, a * width) + Math.min(0, c * height))
      right = Math.max(right, e + Math.max(0, a * width) + Math.max(0, c * height))
      top = Math.min(top, f + Math.min(0, b * width) + Math.min(0, d * height))
      bottom = Math.max(bottom, f + Math.max(0, b * width) + Math.max(0, d * height))
    }
  }
  include(group, time, 0)
  return left > right ? { width: 0, height: 0 } : { width: right - left, height: bottom - top }
}
