// What an element looks and sounds like at one moment: its props, then its preset animations, then its keyframes.

import { copyProps, type Props, type SceneNode } from "../scene/node"
import { gainDb } from "./gain"
import { sampleTracks } from "./keyframes"
import { activeAnimations, animatedProps, type ClipTime, textReveal } from "./presets"

export type Computed = {
  /** Without `scale`, which is in `scaleX` and `scaleY`. */
  props: Readonly<Props>
  /** What shows of a text. */
  reveal?: (text: string) => string
  /** Added to the node's volume; minus infinity is silence. */
  volumeDb: number
}

/** `time` is in seconds of the node's source. */
export function computed(node: SceneNode, time: number, clip: ClipTime): Computed {
  // Most elements stand still, and this runs for every one of them on every frame.
  if (!("scale" in node.props) && !node.children.some(moves)) return { props: node.props, volumeDb: 0 }
  const props = copyProps(node.props)
  let isUniform = typeof props.scale === "number"
  if (isUniform) Object.assign(props, { scaleX: props.scale, scaleY: props.scale })
  delete props.scale
  const result: Computed = { props, volumeDb: gainDb(node, clip) }
  for (const animation of activeAnimations(node, clip)) {
    Object.assign(props, animatedProps(animation))
    result.reveal = textReveal(animation) ?? result.reveal
  }
  sampleTracks(node, time, (property, value) => {
    if (property === "scale") isUniform = true
    props[property === "scale" ? "scaleX" : property] = value
  })
  if (isUniform) props.scaleY = props.scaleX
  return result
}

const moves = ({ tag }: SceneNode) => tag === "animation" || tag === "keyframeTrack"
