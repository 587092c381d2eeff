// Paints the laid-out words of a text or of captions, from their shadows up.

import { PAINT_TAGS } from "../../shared/source/tags"
import { keyframed } from "../animation/keyframes"
import { cssColor } from "../color"
import { fillStyleOf } from "../draw/body/fill-style"
import { outlinesOf, setLine, setShadow, setStroke } from "../draw/body/outline"
import { drawFit, fitOf, pictureOf } from "../draw/body/picture"
import { FAILED, isMissing } from "../draw/body/placeholder"
import { type Size, traceBox } from "../draw/box"
import type { Drawing } from "../draw/drawing"
import { setMix } from "../draw/layer/blend"
import { drawAsOne } from "../draw/layer/layers"
import { numberOr } from "../prop-numbers"
import { type Props, SceneNode } from "../scene/node"
import type { TextLayout, Token } from "./layout"
import { runSetter } from "./style"

/** What a text element shows at a moment. */
export interface TextState {
  box: Size
  /** Seconds on the element's source clock. */
  local: number
  layout: TextLayout
  /** Of captions alone. */
  caption?: { differencePaint: boolean } | null
}

/** Where a range has strokes, shadows or paints of its own, they stand in for the element's. */
export function drawText(drawing: Drawing, node: SceneNode, state: TextState): void {
  const { ctx } = drawing
  ctx.save()
  try {
    drawShadows(drawing, node, state)
    drawStrokes(drawing, node, state)
    drawFills(drawing, node, state)
  } finally {
    ctx.restore()
  }
}

function drawShadows({ ctx, scale }: Drawing, node: SceneNode, { local, layout }: TextState): void {
  const shadows = outlinesOf(node, "shadow", local)
  const strokes = outlinesOf(node, "stroke", local)
  const setUp = runSetter(ctx, layout.baseline)
  for (const token of layout.tokens) {
    const cast = (token.style.shadows ?? shadows).filter(hasColor)
    if (!token.chars || cast.length === 0) continue
    const [widest] = (token.style.strokes ?? strokes).filter(hasColor).sort((a, b) => widthOf(b) - widthOf(a))
    setUp(token)
    for (const shadow of cast) {
      ctx.save()
      setShadow(ctx, shadow, scale)
      if (widest) {
        setLine(ctx, widest)
        ctx.strokeText(token.chars, token.x, token.y)
      } else ctx.fillText(token.chars, token.x, token.y)
      ctx.restore()
    }
  }
}

function drawStrokes({ ctx }: Drawing, node: SceneNode, { local, layout }: TextState): void {
  const strokes = outlinesOf(node, "stroke", local)
  const setUp = runSetter(ctx, layout.baseline)
  for (const token of layout.tokens) {
    const drawn = (token.style.strokes ?? strokes).filter(hasColor)
    if (!token.chars || drawn.length === 0) continue
    setUp(token)
    for (const stroke of drawn) {
      ctx.save()
      setStroke(ctx, stroke)
      ctx.strokeText(token.chars, token.x, token.y)
      ctx.restore()
    }
  }
}

const hasColor = ({ color }: Readonly<Props>) => Boolean(color)
const widthOf = ({ width }: Readonly<Props>) => numberOr(width, 1)

/** Words drawn as the difference to what is behind them stay readable on anything. */
const DIFFERENCE = new SceneNode("solidPaint")
Object.assign(DIFFERENCE.props, { color: "#FFFFFF", blendMode: "difference" })

const PICTURE_PAINTS: ReadonlySet<string> = new Set(["imagePaint", "videoPaint", "htmlPaint", "surfacePaint"])

/** Colours and gradients fill each run at its turn; a picture is poured into all of its runs at once, after them. */
function drawFills(drawing: Drawing, node: SceneNode, state: TextState): void {
  const { ctx } = drawing
  const { box, local, layout, caption } = state
  const own = node.children.filter((child) => PAINT_TAGS.has(child.tag) && !child.props.hidden)
  const paints = caption?.differencePaint ? [DIFFERENCE, ...own] : own
  const poured = new Map<SceneNode, Token[]>()
  const setUp = runSetter(ctx, layout.baseline)
  for (const token of layout.tokens) {
    if (!token.chars) continue
    setUp(token)
    if (token.style.color) {
      ctx.fillStyle = cssColor(token.style.color)
      ctx.fillText(token.chars, token.x, token.y)
    }
    for (const paint of token.style.paints ?? paints) {
      if (PICTURE_PAINTS.has(paint.tag)) {
        const tokens = poured.get(paint) ?? []
        tokens.push(token)
        poured.set(paint, tokens)
        continue
      }
      const props = keyframed(paint, local)
      const fill = fillStyleOf(ctx, paint, props, box.width, box.height, local)
      if (!fill) continue
      ctx.save()
      setMix(ctx, props.opacity, props.blendMode)
      ctx.fillStyle = fill
      ctx.fillText(token.chars, token.x, token.y)
      ctx.restore()
    }
  }
  for (const [paint, tokens] of poured) pour(drawing, paint, tokens, state)
}

/** Shows a picture inside the glyphs alone. They stay white where it doesn't reach. */
function pour(drawing: Drawing, paint: SceneNode, tokens: Token[], { box, local, layout }: TextState): void {
  const { width, height } = box
  const props = keyframed(paint, local)
  // A provider may throw, so it is asked before anything is saved.
  const picture = pictureOf(drawing, paint, props, width, height, local)
  const isBroken = !picture && isMissing(drawing, paint, props)
  drawing.ctx.save()
  setMix(drawing.ctx, 1, props.blendMode)
  drawAsOne(drawing, () => {
    const { ctx } = drawing
    const setUp = runSetter(ctx, layout.baseline)
    ctx.fillStyle = "#FFFFFF"
    for (const token of tokens) {
      setUp(token)
      ctx.fillText(token.chars, token.x, token.y)
    }
    ctx.globalCompositeOperation = "source-atop"
    setMix(ctx, props.opacity, undefined)
    traceBox(ctx, { width, height, radii: [0, 0, 0, 0] })
    if (picture) drawFit(ctx, picture, box, fitOf(paint, props))
    else if (isBroken) {
      ctx.fillStyle = FAILED
      ctx.fill()
    }
  })
  drawing.ctx.restore()
}
