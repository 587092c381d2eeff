// What a lane's head offers: on a right click, behind its colour strip and behind its keyframe button.

import { LANE_TINTS } from "../../lanes/colors"
import type { LaneSwitch } from "../../lanes/state/lane-state"
import type { Lane } from "../../lanes/tracks"
import type { ViewState } from "../../project/view/view-state"
import type { MenuEntry } from "../../ui/menu/entries"
import { laneHas, toggleKeyRows, toggleLane } from "../heads/lane-actions"
import type { Timeline } from "../timeline"

/**
 * One object shared by several menus and used twice in one of them, so it must not be changed in
 * place.
 */
const RULE: MenuEntry = { separator: true }

/**
 * Labels and ticks are read once, when the menu is built. Caption lanes get neither targeting nor
 * collapsing, and volume automation is for audio lanes alone.
 */
export function laneMenu({ project, marks }: Timeline, lane: Lane): MenuEntry[] {
  const { view } = project
  const has = (name: LaneSwitch) => laneHas(view, lane, name)
  // Returns a function, so that building the menu switches nothing.
  const toggle = (name: LaneSwitch) => () => toggleLane(view, lane, name)
  return [
    { label: "Rename Track", run: () => marks.setRenaming(lane.id) },
    { label: has("locked") ? "Unlock Track" : "Lock Track", run: toggle("locked") },
    { label: "Sync Lock", checked: has("syncLock"), run: toggle("syncLock") },
    ...(lane.side === "caption"
      ? []
      : [
          { label: "Target Track", checked: has("target"), run: toggle("target") },
          { label: has("collapsed") ? "Expand Track" : "Collapse Track", run: toggle("collapsed") },
        ]),
    ...(lane.side === "audio"
      ? [{ label: "Show Volume Automation", checked: has("automation"), run: toggle("automation") }]
      : []),
    RULE,
    ...tintMenu(view, lane),
  ]
}

/**
 * Stands alone as a menu and also closes `laneMenu`. A lane without a tint has undefined here,
 * which matches "No Colour" and ticks it.
 */
export function tintMenu(view: ViewState, { id }: Lane): MenuEntry[] {
  const { tint } = view.laneState(id)
  const entry = (label: string, color: string | undefined): MenuEntry => ({
    label,
    color,
    checked: tint === color,
    // Picking "No Colour" passes undefined for the tint, the same value that its tick is tested
    // against.
    run: () => view.setLane(id, { tint: color }),
  })
  return [entry("No Colour", undefined), ...LANE_TINTS.map(({ name, color }) => entry(name, color))]
}

/**
 * The first two entries are two faces of the one automation switch. Each toggles just when the
 * other is in force, so picking the ticked one changes nothing.
 */
export function keyframeMenu(timeline: Timeline, lane: Lane): MenuEntry[] {
  const { view } = timeline.project
  const isAutomation = laneHas(view, lane, "automation")
  const toggle = () => toggleLane(view, lane, "automation")
  return [
    { label: "Clip Keyframes", checked: !isAutomation, run: () => isAutomation && toggle() },
    RULE,
    { label: "Volume Automation", checked: isAutomation, run: () => isAutomation || toggle() },
    RULE,
    {
      label: "Show Keyframe Rows",
      checked: timeline.layout.isOpen(lane),
      disabled: timeline.layout.keyRows(lane).length === 0,
      // Disabled above when the lane has no keyframe rows to open.
      run: () => toggleKeyRows(timeline, lane),
    },
  ]
}
