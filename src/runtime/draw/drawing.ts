import type { SceneNode } from "../scene/node"
import type { TextLayout } from "../text/layout"
import type { Spans } from "../timing/spans"
import type { AdjustmentMap } from "./adjustment-layers"
import type { Canvas2D } from "./canvas"
import type { MediaProvider } from "./media-provider"

export interface DrawOptions {
  media: MediaProvider
  spans: Spans
  /** Device pixels for one pixel of the composition. */
  scale: number
  /** False leaves out the scene's own fill, shadows and paints, for a transparent frame. */
  background?: boolean
  /** Hears of every box that is drawn, with the way from the box to device pixels and the words in it. */
  onBox?: (node: SceneNode, toDevice: DOMMatrix, width: number, height: number, words?: TextLayout) => void
  /** What someone types right now shows in place of the words that the text still has. */
  typed?: { node: SceneNode; text: string } | null
}

/** What one draw carries from node to node. */
export interface Drawing extends DrawOptions {
  /** Where things are drawn now: the caller's canvas, or a layer. */
  ctx: Canvas2D
  /** Size of the scene's frame, in pixels of the composition. */
  readonly frameWidth: number
  readonly frameHeight: number
  /** From the frame to device pixels. */
  readonly toDevice: DOMMatrix
  /** How far the canvas that things are drawn on now reaches beyond the caller's on each side, in device pixels. */
  margin: number
  /** Where the boxes are that an effect lies on, in the caller's pixels, while they are drawn. */
  boxes?: Path2D
  readonly adjustments: AdjustmentMap
}
