// The menus of the timeline as a whole.

import { commandOf } from "../../commands/command"
import { commandEntry } from "../../commands/menus"
import { type HeightPreset, LANE_HEIGHTS } from "../../lanes/state/lane-heights"
import type { MenuEntry } from "../../ui/menu/entries"
import { expandAll, minimizeAll, pickHeightPreset, showsDuplicates, toggleDuplicates } from "../heads/lane-actions"
import { type DisplaySwitch, display, toggleDisplay } from "../state/display"
import type { Timeline } from "../timeline"

/** Rows of the table of commands, with a rule between one group and the next. */
export function commandGroups(groups: readonly (readonly string[])[]): MenuEntry[] {
  // Ids without a command drop out, and then groups left empty, before any rule is placed. So [a,
  // b], [unknown], [c] becomes a, b, rule, c, with no rule doubled or at the head.
  const found = groups.map((ids) => ids.flatMap((id) => commandOf(id) ?? [])).filter((rows) => rows.length > 0)
  return found.flatMap((rows, i) => [...(i > 0 ? [{ separator: true as const }] : []), ...rows.map(commandEntry)])
}

export function panelMenu(timeline: Timeline): MenuEntry[] {
  // Built first, because its rule is added only if at least one zoom command was found.
  const zoom = commandGroups([["timeline.zoomFit", "timeline.zoomIn", "timeline.zoomOut"]])
  return [
    ...(Object.keys(LANE_HEIGHTS) as HeightPreset[]).map((preset) => ({
      label: `${preset} Tracks`,
      checked: timeline.layout.heightPreset() === preset,
      run: () => pickHeightPreset(timeline, preset),
    })),
    ...(zoom.length > 0 ? [{ separator: true as const }, ...zoom] : []),
    { separator: true },
    {
      label: timeline.layout.minimized() ? "Expand Timeline" : "Collapse Timeline",
      // Reads the state again on the click, whereas the label keeps what was true when the menu
      // was built.
      run: () => timeline.layout.setMinimized(!timeline.layout.minimized()),
    },
  ]
}

/**
 * Pairs a display switch with its label; a row added here appears in the settings menu with its
 * tick and toggle, with no other change there.
 */
const SHOWN: readonly (readonly [DisplaySwitch, label: string])[] = [
  ["thumbnails", "Show Video Thumbnails"],
  ["waveforms", "Show Audio Waveform"],
  ["videoNames", "Show Video Names"],
  ["audioNames", "Show Audio Names"],
]

export function settingsMenu(timeline: Timeline): MenuEntry[] {
  return [
    ...SHOWN.map(([name, label]) => ({
      label,
      keepOpen: true,
      // A getter, because the menu stays open after a click: a plain value would keep the tick
      // from when the menu was built.
      get checked() {
        return display(name)
      },
      run: () => toggleDisplay(name),
    })),
    {
      label: "Show Duplicate Frame Markers",
      keepOpen: true,
      // Read from the project's view, unlike the switches above, which `display` looks up by name
      // alone.
      get checked() {
        return showsDuplicates(timeline.project.view)
      },
      run: () => toggleDuplicates(timeline.project.view),
    },
    { separator: true },
    { label: "Expand All Tracks", run: () => expandAll(timeline) },
    { label: "Minimize All Tracks", run: () => minimizeAll(timeline) },
  ]
}

/**
 * A function and not a constant, so that the commands are looked up each time the menu is asked
 * for.
 */
export const rulerMenu = () =>
  commandGroups([
    ["marks.in", "marks.out", "marks.clip", "marks.selection"],
    ["marks.goIn", "marks.goOut"],
    ["marks.clearIn", "marks.clearOut", "marks.clearBoth"],
    ["markers.add"],
  ])
