// Draws one scene of a composition at one time. Preview, capture and export all draw with it, so what people see is
// what they get: the same pictures from the media provider give the same pixels.

import { computed } from "../animation/computed"
import { keyframed } from "../animation/keyframes"
import { frameSize } from "../scene/frame-size"
import { CutPart, isClipPath, type SceneNode } from "../scene/node"
import { drawTextBackground } from "../text/background"
import { drawText } from "../text/body"
import { adjustingBox, adjustmentsOf } from "./adjustment-layers"
import { drawBox } from "./body/box-body"
import { drawShadedText, isGpuPaint } from "./body/shaded"
import { boxOf, cropRect, enterBox, traceBox } from "./box"
import { type Canvas2D, scoped } from "./canvas"
import { clockOf } from "./clock"
import type { Drawing, DrawOptions } from "./drawing"
import { noteBox } from "./layer/beyond-frame"
import { setMix } from "./layer/blend"
import { drawWithEffects } from "./layer/effects"
import { shifted } from "./layer/layers"
import { type NodeState, stateOf } from "./node-state"
import { type Transition, transitionAt } from "./transitions"

/**
 * Draws the scene with the top left corner of its frame at the context's origin. `time` is in seconds of the scene.
 * Never waits, and runs to its end: a media provider has its pictures ready.
 */
export function drawScene(ctx: Canvas2D, scene: SceneNode, time: number, options: DrawOptions): void {
  // A preview may be folded away, and layers without pixels can't be put together.
  if (ctx.canvas.width === 0 || ctx.canvas.height === 0) return
  const props = keyframed(scene, time)
  const { width, height } = frameSize({ props })
  const drawing: Drawing = {
    ...options,
    ctx,
    frameWidth: width,
    frameHeight: height,
    toDevice: ctx.getTransform().scale(options.scale),
    margin: 0,
    adjustments: adjustmentsOf(scene),
  }
  // Of the scene's geometry only its corners count: nothing moves or fades the frame.
  const still = { x: 0, y: 0, width, height, rotation: 0, scaleX: 1, scaleY: 1, opacity: 1 }
  const duration = options.spans.sceneDuration.get(scene) ?? 0
  const clock = { u: time, local: time, pictured: time, child: time, rate: 1, duration }
  scoped(ctx, () => {
    ctx.scale(options.scale, options.scale)
    drawWhole(drawing, scene, { ...clock, props, box: { ...boxOf(scene, props), ...still } }, drawFrame)
  })
}

type Body = (drawing: Drawing, node: SceneNode, state: NodeState) => void

function drawFrame(drawing: Drawing, scene: SceneNode, state: NodeState): void {
  const { ctx, background } = drawing
  noteBox(drawing, state.box)
  drawBox(drawing, scene, state, background)
  scoped(ctx, () => {
    ctx.clip()
    drawChildren(drawing, scene, state.child)
  })
}

function drawChildren(drawing: Drawing, holder: SceneNode, time: number): void {
  for (const child of holder.nodeChildren()) drawAdjusted(drawing, child, time)
}

function drawAdjusted(drawing: Drawing, node: SceneNode, time: number): void {
  const adjustments = drawing.adjustments.get(node)
  if (!adjustments) {
    drawNode(drawing, node, time)
    return
  }
  scoped(drawing.ctx, () => {
    // The last layer is the outermost.
    for (const adjustment of adjustments.toReversed()) {
      const box = adjustingBox(adjustment, drawing.spans, time)
      if (box) enterBox(drawing.ctx, box)
    }
    drawNode(drawing, node, time)
  })
}

/** A node that is held draws past its ends, too. */
function drawNode(drawing: Drawing, node: SceneNode, time: number, isHeld = false): void {
  const { tag, props } = node
  if (props.hidden || tag === "audio" || tag === "adjustmentLayer") return
  if (tag === "sequence") {
    drawSequence(drawing, node, time, isHeld)
    return
  }
  const state = stateOf(drawing, node, time, isHeld)
  if (state && state.box.opacity > 0) drawWhole(drawing, node, state, BODIES.get(tag) ?? drawBoxed)
}

function drawSequence(drawing: Drawing, sequence: SceneNode, time: number, isHeld: boolean): void {
  const clock = clockOf(drawing.spans, sequence, time, isHeld)
  if (!clock) return
  const children = sequence.nodeChildren()
  const transition = transitionAt(children, drawing.spans, clock.child)
  for (const child of children) {
    if (child === transition?.incoming) drawTransition(drawing, transition, clock.child)
    else if (child !== transition?.outgoing) drawAdjusted(drawing, child, clock.child)
  }
}

/** Draws both clips of a transition, each with its first or last frame where it would not play. */
function drawTransition(drawing: Drawing, { outgoing, incoming, type, progress }: Transition, time: number): void {
  const { ctx, frameWidth, frameHeight } = drawing
  const color = FADES.get(type)
  scoped(ctx, () => {
    if (color) {
      const isLeaving = progress < 0.5
      drawNode(drawing, isLeaving ? outgoing : incoming, time, true)
      ctx.globalAlpha *= 2 * (isLeaving ? progress : 1 - progress)
      ctx.fillStyle = color
      // The whole frame fades, wherever what holds the clips is.
      ctx.setTransform(shifted(drawing.toDevice, drawing.margin))
      ctx.fillRect(0, 0, frameWidth, frameHeight)
      return
    }
    drawNode(drawing, outgoing, time, true)
    const away = Math.trunc((1 - progress) ** 2 * frameWidth)
    if (type === "slideFromRight") ctx.translate(away, 0)
    else if (type === "slideFromLeft") ctx.translate(-away, 0)
    else ctx.globalAlpha *= progress
    drawNode(drawing, incoming, time, true)
  })
}

const FADES: ReadonlyMap<unknown, string> = new Map([
  ["fadeToBlack", "#000000"],
  ["fadeToWhite", "#FFFFFF"],
])

/** Draws a node under all that applies to it as a whole. */
function drawWhole(drawing: Drawing, node: SceneNode, state: NodeState, drawBody: Body): void {
  const { ctx } = drawing
  const { box, props, u } = state
  scoped(ctx, () => {
    enterBox(ctx, box)
    const crop = cropRect(props, box)
    if (crop) {
      ctx.beginPath()
      ctx.rect(crop.x, crop.y, crop.width, crop.height)
      ctx.clip()
    }
    clipToPaths(drawing, node, u)
    setMix(ctx, box.opacity, props.blendMode)
    drawWithEffects(drawing, node, state, () => drawBody(drawing, node, state))
  })
}

/** Clips to those of the holder's clip paths that play at `u`, in seconds since the holder started. */
function clipToPaths({ ctx, spans }: Drawing, holder: SceneNode, u: number): void {
  // A cut clip is one holder, whose paths go on over its joins.
  const before = holder instanceof CutPart ? spans.get(holder)!.start - spans.get(holder.cut)!.start : 0
  for (const child of holder.children) {
    const clock = isClipPath(child) && !child.props.hidden && clockOf(spans, child, before + u)
    if (!clock) continue
    const box = boxOf(child, computed(child, clock.local, clock).props)
    const inHolder = ctx.getTransform()
    enterBox(ctx, box)
    traceBox(ctx, box)
    ctx.setTransform(inHolder)
    ctx.clip()
  }
}

const BODIES: ReadonlyMap<string, Body> = new Map<string, Body>([
  ["group", (drawing, node, { child }) => drawChildren(drawing, node, child)],
  [
    "text",
    (drawing, node, state) => {
      drawWords(drawing, node, state)
      drawChildren(drawing, node, state.child)
    },
  ],
  ["captions", drawWords],
  // Its children are its own content.
  ["html", drawFilled],
])

function drawBoxed(drawing: Drawing, node: SceneNode, state: NodeState): void {
  drawFilled(drawing, node, state)
  drawChildren(drawing, node, state.child)
}

function drawFilled(drawing: Drawing, node: SceneNode, state: NodeState): void {
  report(drawing, node, state)
  noteBox(drawing, state.box, cropRect(state.props, state.box))
  drawBox(drawing, node, state)
}

function drawWords(drawing: Drawing, node: SceneNode, state: NodeState): void {
  const { layout } = state
  if (!layout) return
  report(drawing, node, state)
  drawTextBackground(drawing.ctx, state.props, layout)
  const words = () => drawText(drawing, node, { ...state, layout })
  if (node.children.some(isGpuPaint)) drawShadedText(drawing, node, state, words)
  else words()
}

function report({ ctx, margin, onBox }: Drawing, node: SceneNode, state: NodeState): void {
  if (!onBox) return
  const { box, layout } = state.whole?.() ?? state
  onBox(node, shifted(ctx.getTransform(), -margin), box.width, box.height, layout)
}
