import type { Props, SceneNode } from "../scene/node"
import { tagged } from "../scene/world"
import { drawScene } from "./draw-scene"

/**
 * What a grade picks out can be shown in its place, for whoever sets it up. No film has that. Gives the way back, for a
 * scene that people go on with.
 */
export function hideMaskViews(scene: SceneNode): () => void {
  const hidden: (() => void)[] = []
  const takeOff = (props: Props, name: string) => {
    const value = props[name]
    delete props[name]
    hidden.push(() => {
      props[name] = value
    })
  }
  for (const { props, children } of tagged(scene, "colorGrade")) {
    if (props.hslShowMask !== undefined) takeOff(props, "hslShowMask")
    for (const track of children) if (track.props.property === "hslShowMask") takeOff(track.props, "property")
  }
  return () => {
    for (const show of hidden) show()
  }
}

/** Draws a scene as its film will be, wherever what people edit is on show as well. */
export const drawFilm: typeof drawScene = (ctx, scene, ...options) => {
  const show = hideMaskViews(scene)
  try {
    drawScene(ctx, scene, ...options)
  } finally {
    show()
  }
}
