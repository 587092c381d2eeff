// A node's blur and its effects, in their order, each confined to the shapes of its masks.

import { keyframed } from "../../animation/keyframes"
import { numberOr } from "../../prop-numbers"
import type { Props, SceneNode } from "../../scene/node"
import type { Box } from "../box"
import type { Drawing } from "../drawing"
import { mirrorBeyondFrame, notingBoxes } from "./beyond-frame"
import { drawFading } from "./fading"
import { blurFilter, blurMargin, effectFilter } from "./filters"
import { composite, drawOnLayer, type Layer, releaseLayer, takeLayer } from "./layers"
import { maskMatte } from "./masks"

/** Effects that apply in one go: a masked one by itself, the others with their neighbours. */
interface Run {
  filter: string
  masks?: SceneNode[]
  /** Confines the picture itself to the masks. */
  isCutout?: boolean
}

/** Draws a node's body with the node's effects on it, under the node's transform. */
export function drawWithEffects(
  drawing: Drawing,
  node: SceneNode,
  { props, box, local, pictured }: { props: Props; box: Box; local: number; pictured: number },
  drawBody: () => void,
): void {
  const runs = runsOf(node, props, local, drawing.scale)
  if (runs.length === 0) {
    drawFading(drawing, node, props, drawBody)
    return
  }
  const beyond = { margin: marginOf(node, props, local, drawing.scale), boxes: new Path2D() }
  let picture = drawOnLayer(drawing, () => notingBoxes(drawing, beyond.boxes, drawBody), beyond.margin)
  const last = runs.at(-1)!.masks ? undefined : runs.pop()
  for (const run of runs) {
    if (isBlur(run)) mirrorBeyondFrame(picture, drawing, beyond)
    const matte = run.masks && maskMatte(drawing, node, box, run.masks, { local, pictured }, beyond)
    const next = applied(picture, run, matte)
    releaseLayer(picture)
    picture = next
  }
  if (last && isBlur(last)) mirrorBeyondFrame(picture, drawing, beyond)
  composite(drawing.ctx, picture, { filter: last?.filter })
  releaseLayer(picture)
}

const isBlur = ({ filter }: Run) => filter.includes("blur(")

/** How far beyond the target its blurs look. */
function marginOf(node: SceneNode, props: Props, local: number, scale: number): number {
  const blurs = node.children.filter(({ tag, props }) => tag === "effect" && props.type === "blur" && !props.hidden)
  const radii = [props.blur, ...blurs.map((blur) => keyframed(blur, local).value)]
  return blurMargin(radii.reduce<number>((sum, radius) => sum + Math.max(0, numberOr(radius, 0)), 0) * scale)
}

function runsOf(node: SceneNode, props: Props, local: number, scale: number): Run[] {
  const runs: Run[] = []
  const join = (filter: string) => {
    const last = runs.at(-1)
    if (!filter) return
    if (last && !last.masks) last.filter += ` ${filter}`
    else runs.push({ filter })
  }
  join(blurFilter(props, scale))
  for (const effect of node.children) {
    if (effect.tag !== "effect" || effect.props.hidden) continue
    const filter = effectFilter(effect, local, scale)
    const masks = effect.children.filter(isMask)
    if (masks.length > 0) runs.push({ filter, masks, isCutout: effect.props.type === "opacity" })
    else join(filter)
  }
  return runs
}

const isMask = ({ tag, props }: SceneNode) => tag === "mask" && !props.hidden && Boolean(props.src)

/** The picture after one run. Outside a matte it stays as it was, or goes when the run cuts it out. */
function applied(picture: Layer, { filter, isCutout }: Run, matte: Layer | undefined): Layer {
  const { width, height } = picture.canvas
  const result = takeLayer(picture, width, height)
  composite(result, picture, { filter })
  if (!matte) return result
  composite(result, matte, { operation: "destination-in" })
  if (!isCutout) {
    composite(picture, matte, { operation: "destination-out" })
    composite(result, picture, { operation: "lighter" })
  }
  releaseLayer(matte)
  return result
}
