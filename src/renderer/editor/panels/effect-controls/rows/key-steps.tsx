/*
 * Shows three buttons that step through a parameter's keyframes or toggle one. They only name
 * commands; which row those work on is settled by the press on the surrounding row, which makes it
 * the active one.
 */
import { keyAt } from "../../../lanes/keyframes/param-edits"
import { Icon } from "../../../ui/icon"
import { nextKeyTime } from "../actions"
import type { EffectControls } from "../effect-controls"
import type { Row } from "../shown-clip"
import { RowButton } from "./row-button"

/** Goes to the keyframes on either side of the playhead, and sets or takes off the one at it. */
export function KeySteps(props: { panel: EffectControls; row: Row }) {
  const { panel } = props
  // Without a shown clip, or with no further key in that direction, the button is disabled.
  const isLast = (step: 1 | -1) => {
    const shown = panel.shown()
    return !shown || nextKeyTime(panel.project, shown, props.row, step) === undefined
  }
  // Fills the diamond while the playhead is on a keyframe of this parameter.
  const isOnKey = () => keyAt(props.row.param, panel.at()) !== undefined
  return (
    <>
      <RowButton command="effects.previousKey" label="Go to previous keyframe" disabled={isLast(-1)}>
        <Icon name="chevronLeft" size={12} />
      </RowButton>
      <RowButton command="effects.toggleKey" label="Add or remove a keyframe" tip="Add/Remove Keyframe">
        <Icon name="diamond" size={11} fill={isOnKey()} />
      </RowButton>
      <RowButton command="effects.nextKey" label="Go to next keyframe" disabled={isLast(1)}>
        <Icon name="chevronRight" size={12} />
      </RowButton>
    </>
  )
}
