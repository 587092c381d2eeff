// How wide the docked panels are, which of them give way in a narrow window, and which tabs fit in a strip. Pixels.

/** The panels beside Program, which take their room from it. */
export type Side = "sidebar" | "right" | "chat"

export type Sides<Value> = Record<Side, Value>

/** Closed panels have no width. */
export interface Widths extends Sides<number> {
  source: number
}

/** What a drag allows, and a fitted width keeps to. */
export const SASH = {
  sidebar: { min: 180, max: 900 },
  right: { min: 260, max: 900 },
  source: { min: 260, max: 900 },
  chat: { min: 300, max: 720 },
} as const

const ACTIVITY_W = 48
const PANEL_GAP = 4
/** What Program keeps for its transport, however narrow the window. */
export const PROGRAM_MIN = 368
/** The share of the window that Program asks for before side bars give up room. */
const PROGRAM_SHARE = 0.36
const SIDES = ["sidebar", "right", "chat"] as const
/** The first one gives way first. */
const CROWD_ORDER: readonly Side[] = ["chat", "sidebar", "right"]

export function programRoom(window: number): number {
  return Math.max(PROGRAM_MIN, Math.round(PROGRAM_SHARE * window))
}

/** The widths on show. `wanted` holds 0 for what is closed. Source takes its room from Program alone. */
export function fitWidths(window: number, wanted: Sides<number>, source = 0): Widths {
  const open = SIDES.filter((side) => wanted[side] > 0)
  const free = window - ACTIVITY_W - open.length * PANEL_GAP
  const total = open.reduce((sum, side) => sum + wanted[side], 0)
  const spare = open.reduce((sum, side) => sum + Math.max(0, wanted[side] - SASH[side].min), 0)
  const lacking = Math.max(0, total + programRoom(window) - free)
  const share = spare > 0 ? Math.min(1, lacking / spare) : 0
  const fitted = (side: Side) => {
    const width = wanted[side]
    return width <= 0 ? 0 : Math.floor(width - share * Math.max(0, width - SASH[side].min))
  }
  const sides = { sidebar: fitted("sidebar"), right: fitted("right"), chat: fitted("chat") }
  const middle = free - sides.sidebar - sides.right - sides.chat - PANEL_GAP
  return { ...sides, source: source > 0 ? Math.max(1, Math.min(source, Math.floor(middle / 2))) : 0 }
}

/** The open sides that close so that the others fit beside Program. `keep` is the one that was just asked for. */
export function crowdedOut(window: number, open: Sides<boolean>, keep?: Side): Side[] {
  const closed: Side[] = []
  const need = () =>
    SIDES.filter((side) => open[side] && !closed.includes(side)).reduce(
      (sum, side) => sum + SASH[side].min + PANEL_GAP,
      ACTIVITY_W + PROGRAM_MIN,
    )
  for (const side of CROWD_ORDER) {
    if (need() <= window) break
    if (open[side] && side !== keep) closed.push(side)
  }
  return closed
}

/** Of the sides that were closed for room, those that fit again. */
export function roomFor(window: number, open: Sides<boolean>, closed: ReadonlySet<Side>): Side[] {
  const back: Side[] = []
  const tried = { ...open }
  for (const side of CROWD_ORDER.toReversed()) {
    if (!closed.has(side) || open[side]) continue
    tried[side] = true
    if (crowdedOut(window, tried).length > 0) break
    back.push(side)
  }
  return back
}

/** Which tabs of a strip show whole, by index, and which go under its More button. The active one always shows. */
export function fitTabs(
  widths: readonly number[],
  room: number,
  gap: number,
  active: number,
  more: number,
): { shown: number[]; hidden: number[] } {
  const all = widths.map((_, i) => i)
  const span = (tabs: readonly number[]) =>
    tabs.reduce((sum, i) => sum + widths[i]!, 0) + Math.max(0, tabs.length - 1) * gap
  if (span(all) <= room) return { shown: all, hidden: [] }
  const fits = (tabs: readonly number[]) => span(tabs) + gap + more <= room
  let end = 0
  while (end < all.length && fits(all.slice(0, end + 1))) end++
  const shown = all.slice(0, end)
  if (active >= end) {
    while (shown.length > 0 && !fits([...shown, active])) shown.pop()
    shown.push(active)
  }
  return { shown, hidden: all.filter((i) => !shown.includes(i)) }
}
