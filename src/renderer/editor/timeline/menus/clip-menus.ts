// What a right click on a lane offers.

import { selectPoint } from "../../actions/cutting/trim"
import { commandOf, isEnabled } from "../../commands/command"
import { acrossCut } from "../../cuts/clips/neighbours"
import type { Edge, Timed } from "../../cuts/clips/timed"
import type { PointKind } from "../../cuts/trim/edit-points"
import type { Clip, Lane } from "../../lanes/tracks"
import type { MenuEntry } from "../../ui/menu/entries"
import { hitAt } from "../gestures/hit"
import { pointerTime } from "../gestures/pointer"
import { selectGap } from "../gestures/selecting/gap"
import { selectIfOther } from "../gestures/selecting/selecting"
import type { Timeline } from "../timeline"
import { commandGroups } from "./panel-menus"

/** Picks what is under the pointer, and gives what can be done with it. */
export function laneContextMenu(timeline: Timeline, event: MouseEvent, lane: Lane): MenuEntry[] {
  const time = pointerTime(timeline, event)
  const hit = hitAt(lane, time, timeline.viewport.zoom())
  // Over empty space `selectGap` is called for its effect as well as its answer: the gap has to be
  // selected for the one command offered. With no gap there the menu is empty.
  if (!hit) return selectGap(timeline, lane.id, time) ? commandGroups([["edit.rippleDelete"]]) : []
  // Must come before the menu is built, as `clipMenu` is given no clip and its commands depend on
  // the selection.
  selectIfOther(timeline.project.selection, hit.clip)
  return hit.edge ? editPointMenu(timeline, hit.clip, hit.edge) : clipMenu()
}

function clipMenu(): MenuEntry[] {
  // Offered just while it is enabled; otherwise its group is empty and `commandGroups` leaves it
  // out along with its rule.
  const relink = commandOf("media.relink")
  return commandGroups([
    relink && isEnabled(relink) ? [relink.id] : [],
    ["edit.cut", "edit.copy", "edit.delete", "edit.rippleDelete"],
    ["clip.link", "clip.group", "clip.ungroup"],
    ["clip.split"],
  ])
}

/** Each row makes one edit point, to trim from the keyboard. */
function editPointMenu({ lanes, project }: Timeline, { node }: Clip, edge: Edge): MenuEntry[] {
  const { clips } = lanes.model()
  // Finds the clip in the current model by its source. The check for undefined keeps two clips
  // without a source from passing as the same one.
  const clip = clips.find(({ source }) => source !== undefined && source === node.source)
  if (!clip) return []
  const across = acrossCut(clips, clip, edge)
  // Sorts the two sides of the cut: at an "out" edge the clip is on the left and its neighbour on
  // the right, at an "in" edge the reverse. The neighbour may be undefined.
  const [left, right] = edge === "out" ? [clip, across] : [across, clip]
  const entry = (label: string, of: Timed | undefined, end: Edge, kind: PointKind): MenuEntry => ({
    label,
    disabled: of?.source === undefined || (kind === "roll" && !across),
    // The `!` marks hold because an entry without a clip or source is disabled, so this relies on
    // disabled entries not being run.
    run: () => selectPoint(project, { source: of!.source!, edge: end, kind }, false),
  })
  return [
    entry("Ripple Trim In", right, "in", "ripple"),
    entry("Ripple Trim Out", left, "out", "ripple"),
    entry("Roll Edit", left, "out", "roll"),
    entry("Trim In", right, "in", "trim"),
    entry("Trim Out", left, "out", "trim"),
  ]
}
