import type { SceneNode } from "./node"

/** The size of a scene's frame, in pixels of the composition. */
export function frameSize({ props }: Pick<SceneNode, "props">): { width: number; height: number } {
  const side = (value: unknown, unset: number) => (typeof value === "number" && value > 0 ? value : unset)
  return { width: side(props.width, 1920), height: side(props.height, 1080) }
}
