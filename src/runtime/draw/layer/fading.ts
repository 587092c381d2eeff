// What is drawn in several steps fades as one picture. If each step faded by itself, those below would show through.

import { PAINT_TAGS, VISUAL_TAGS } from "../../../shared/source/tags"
import { presetName } from "../../captions/presets"
import type { Props, SceneNode } from "../../scene/node"
import { isGpuPaint } from "../body/shaded"
import type { Drawing } from "../drawing"
import { blendOf } from "./blend"
import { composite, drawAsOne, drawOnLayer, type Layer, releaseLayer } from "./layers"

/** Draws a node's body, which may be translucent by its own opacity, that of what holds it or a transition's. */
export function drawFading(drawing: Drawing, node: SceneNode, props: Readonly<Props>, drawBody: () => void): void {
  const { ctx } = drawing
  if (ctx.globalAlpha === 1 || steps(node, props) < 2) drawBody()
  else if (ctx.globalCompositeOperation === "source-over" && !mixesIn(node)) drawAsOne(drawing, drawBody)
  else {
    // It needs what is behind it, so it is drawn over a copy of that, which comes in by degrees.
    const { globalCompositeOperation } = ctx
    const picture = drawOnLayer(drawing, () => {
      composite(drawing.ctx, ctx as Layer)
      drawing.ctx.globalCompositeOperation = globalCompositeOperation
      drawBody()
    })
    composite(ctx, picture, { operation: "source-over" })
    releaseLayer(picture)
  }
}

/** How many things a node paints over one another, at most. */
function steps(node: SceneNode, props: Readonly<Props>): number {
  const { tag } = node
  const decorations = node.children.filter((child) => !child.props.hidden)
  const count = (test: (child: SceneNode) => unknown) => decorations.filter(test).length
  const hasPicture = VISUAL_TAGS.has(tag) && !PLAIN.has(tag)
  const fills = [props.fill || props.color, props.background, hasPicture].filter(Boolean).length
  return (
    // Shaders make one picture of all that fills the node.
    (decorations.some(isGpuPaint) ? 1 : fills + count((child) => PAINT_TAGS.has(child.tag))) +
    count(({ tag, children }) => tag === "stroke" || tag === "shadow" || (tag === "textRange" && children.length > 0)) +
    (tag === "html" ? 0 : clipsIn(node))
  )
}

/** Without a fill or a paint these show nothing. */
const PLAIN: ReadonlySet<string> = new Set(["rect", "text"])

function clipsIn(holder: SceneNode): number {
  let clips = 0
  for (const child of holder.nodeChildren()) {
    if (child.props.hidden || child.tag === "audio" || child.tag === "adjustmentLayer") continue
    clips += child.tag === "sequence" ? clipsIn(child) : 1
  }
  return clips
}

/** Whether something in the node blends with what is behind it. */
function mixesIn(node: SceneNode): boolean {
  for (const { tag, props } of node.walk()) {
    if ((blendOf(props.blendMode) ?? "source-over") !== "source-over") return true
    if (tag === "captions" && presetName(props) === "stark") return true
  }
  return false
}
