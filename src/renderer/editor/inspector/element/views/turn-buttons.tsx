/*
 * Draws the buttons that rotate, mirror and align an element. A rotation sets one prop from its
 * live value, while a flip can touch keys and tracks besides the props, so planFlip works out a
 * list of edits first.
 */
import { numberOr } from "../../../../../runtime/prop-numbers"
import type { SceneNode } from "../../../../../runtime/scene/node"
import type { Side } from "../../../elements/params/prop-rules"
import { IconButton } from "../../../ui/buttons/button"
import { useProperties } from "../../properties"
import { ROTATION } from "../../props/element-props"
import { Buttons } from "../../section"
import { AlignButtons } from "./align-buttons"
import { planFlip, quarterTurned } from "./turn"

export function TurnButtons(props: { node: SceneNode }) {
  const { set, project } = useProperties()
  // The whole list goes into one write, so the props and keys turn together.
  const flip = (axis: Side) => void project.edits.write(planFlip(props.node, axis), undefined, "Flip")
  return (
    <Buttons>
      <IconButton
        icon="rotate"
        label="Rotate 90°"
        onClick={() =>
          set(props.node, ROTATION, quarterTurned(numberOr(project.edits.liveProps(props.node).rotation, 0)))
        }
      />
      <IconButton icon="flipH" label="Flip horizontal" onClick={() => flip("scaleX")} />
      <IconButton icon="flipV" label="Flip vertical" onClick={() => flip("scaleY")} />
      <AlignButtons />
    </Buttons>
  )
}
