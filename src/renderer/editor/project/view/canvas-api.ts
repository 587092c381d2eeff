import type { Point } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import type { Gesture } from "../edits/gesture"

/** Where an element was last drawn, in device pixels. */
export interface DrawnBounds {
  x: number
  y: number
  w: number
  h: number
  /** Device pixels for one pixel of the scene. */
  scale: number
}

/** What the Program monitor offers the rest of the editor while it is shown. Elements are named by their address. */
export interface CanvasApi {
  zoomBy(factor: number): void
  zoomTo(scale: number): void
  fit(): void
  fitSelection(): void
  /** Starts typing in the element, in its place, with what was typed for it until then. */
  editText(source: string, typedEarly?: () => string): Promise<void>
  /** Nothing for an element that was not drawn. Wakes the reader with every draw. */
  bounds(source: string): DrawnBounds | undefined
  frame(): HTMLCanvasElement | undefined
  /** A way through the picture, in pixels of its scene, as the element's place counts it: its groups can be turned. */
  wayIn(node: SceneNode, way: Point): Point
  /** Gives the way to show edits that move these elements: the groups that hold them stay in their place. */
  steadied(gesture: Gesture, nodes: readonly SceneNode[]): (edits: readonly Edit[]) => void
}
