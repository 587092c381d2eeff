/*
 * Draws the buttons that rotate, mirror and align one element. A rotation starts from the live
 * value and goes through quarterTurned, while a flip hands the node's own props to flipped and
 * sets all that comes back in one call.
 */
import { numberOr } from "../../../../runtime/prop-numbers"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { IconButton } from "../../ui/buttons/button"
import { useProperties } from "../properties"
import { ROTATION } from "../props/element-props"
import { Buttons } from "../section"
import { AlignButtons } from "./align-buttons"

export function TurnButtons(props: { node: SceneNode }) {
  const { live, set, project } = useProperties()
  const flip = (axis: "scaleX" | "scaleY") => void project.setProps(props.node, flipped(props.node.props, axis))
  return (
    <Buttons>
      <IconButton
        icon="rotate"
        label="Rotate 90°"
        onClick={() => set(props.node, ROTATION, quarterTurned(numberOr(live(props.node).rotation, 0)))}
      />
      <IconButton icon="flipH" label="Flip horizontal" onClick={() => flip("scaleX")} />
      <IconButton icon="flipV" label="Flip vertical" onClick={() => flip("scaleY")} />
      <AlignButtons />
    </Buttons>
  )
}

/** A quarter turn on, from -180 up to 180. */
export const quarterTurned = (rotation: number): number => round(((((rotation + 270) % 360) + 360) % 360) - 180)

/** Mirrored along one axis. One scale for both, which wins over the others, can't say that. */
export function flipped({ scale, scaleX, scaleY }: Props, axis: "scaleX" | "scaleY"): Props {
  // A single scale is first spread over both axes, so that just one of them changes sign: scale 2
  // flipped on scaleX gives scaleX -2 and scaleY 2. With no scale written at all, both sides start
  // from 1.
  const scales = { scaleX: numberOr(scale, numberOr(scaleX, 1)), scaleY: numberOr(scale, numberOr(scaleY, 1)) }
  return { ...scales, [axis]: -scales[axis], scale: undefined }
}
