// The buttons under a monitor, and how they fit beside each other.

import type { IconName } from "../../ui/icon"
import type { MonitorName } from "../view/monitor-view"

/**
 * One button of a row; the order of the array is the order on screen.
 */
export interface RowButton {
  command: string
  icon: IconName
  size?: number
}

const BEFORE: readonly RowButton[] = [
  { command: "markers.add", icon: "marker" },
  { command: "marks.in", icon: "markIn" },
  { command: "marks.out", icon: "markOut" },
  { command: "marks.goIn", icon: "goIn" },
]
const PLAY: RowButton = { command: "play.toggle", icon: "play", size: 20 }
const SAVE: RowButton = { command: "file.saveFrame", icon: "image" }

const ROWS: Record<MonitorName, readonly RowButton[]> = {
  source: [
    ...BEFORE,
    { command: "play.prevFrame", icon: "stepBack" },
    PLAY,
    { command: "play.nextFrame", icon: "stepForward" },
    { command: "marks.goOut", icon: "goOut" },
    { command: "clip.insert", icon: "insert" },
    { command: "clip.overwrite", icon: "overwrite" },
    SAVE,
  ],
  program: [
    ...BEFORE,
    { command: "play.prevEdit", icon: "prevEdit" },
    { command: "play.prevFrame", icon: "stepBack" },
    PLAY,
    { command: "play.nextFrame", icon: "stepForward" },
    { command: "play.nextEdit", icon: "nextEdit" },
    { command: "marks.goOut", icon: "goOut" },
    { command: "clip.lift", icon: "lift" },
    { command: "clip.extract", icon: "extract" },
    SAVE,
    { command: "play.loop", icon: "loop" },
  ],
}

export const rowOf = (monitor: MonitorName) => ROWS[monitor]

const BUTTON = 28
const [ROOMY, TIGHT] = [6, 2]
/** Kept at the row's right for the Button Editor. */
const RESERVED = 46

export interface RowFit {
  gap: number
  /** How many buttons stay; the others go into a menu that takes a button's place. */
  shown: number
  overflow: boolean
}

/**
 * Tries the wide gap, then the narrow one, and gives up buttons only when both are too wide. No
 * buttons at all fit any width.
 */
export function fitRow(count: number, width: number): RowFit {
  const room = Math.max(0, width - RESERVED)
  const gap = [ROOMY, TIGHT].find((gap) => count * BUTTON + Math.max(0, count - 1) * gap <= room)
  if (gap !== undefined) return { gap, shown: count, overflow: false }
  // Each button but the last brings a gap, so one gap is added to the room to make the division
  // even: 300 pixels leave 254, and 256 / 30 gives 8 slots.
  const slots = Math.floor((room + TIGHT) / (BUTTON + TIGHT))
  // The menu takes one slot, so 8 leave 7. With no slot at all the count stops at 0.
  return { gap: TIGHT, shown: Math.max(0, slots - 1), overflow: true }
}

/** What a crowded row keeps first. */
const KEPT_FIRST = [
  "play.toggle",
  "marks.in",
  "marks.out",
  "clip.insert",
  "clip.overwrite",
  "clip.lift",
  "clip.extract",
  "play.prevFrame",
  "play.nextFrame",
]

/**
 * Gives a set, not a list: the caller filters its own row by it, and the buttons stay in their
 * usual order whatever their rank.
 */
export function keptOnRow(commands: readonly string[], shown: number): Set<string> {
  const rank = (command: string) => {
    const first = KEPT_FIRST.indexOf(command)
    // The rest come after the nine ranked ones, from left to right: in the source row
    // `markers.add` gets 9 and `file.saveFrame` 19, so the latter goes first.
    return first < 0 ? KEPT_FIRST.length + commands.indexOf(command) : first
  }
  // Sorts a copy, which `rank` depends on: it looks up places in `commands` while the sort runs.
  return new Set(commands.toSorted((a, b) => rank(a) - rank(b)).slice(0, Math.max(0, shown)))
}
