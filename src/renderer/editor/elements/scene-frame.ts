import type { Rect } from "../../../runtime/draw/box"
import { frameSize } from "../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../runtime/scene/node"

/** Where a scene lies on the stage. */
export function sceneFrame({ props }: Pick<SceneNode, "props">): Rect {
  const place = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0)
  return { x: place(props.x), y: place(props.y), ...frameSize({ props }) }
}

const GAP = 200

/** Where the next scene begins, so that it covers none. */
export function rightOf(scene: Pick<SceneNode, "props">): number {
  const { x, width } = sceneFrame(scene)
  return x + width + GAP
}
