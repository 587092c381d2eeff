// A layout is a named arrangement of the window's panels.

import { isRecord } from "../../../shared/is-record"
import { type Dock, isOffered } from "./panels"
import { type BottomTab, type FileView, isFileView } from "./shell"
import { SASH } from "./widths"

/**
 * These ids are also the keys in storage. If the stored current id is no longer among LAYOUTS, the
 * whole memory is dropped on reading, not just that layout.
 */
export type LayoutId = "assembly" | "editing" | "color" | "effects" | "audio"

/** How a layout is designed. */
export interface LayoutDef {
  id: LayoutId
  title: string
  /** Of its shortcut. */
  digit: string
  /** The panels of each side bar, the most wanted first; none closes it. */
  left: readonly string[]
  right: readonly string[]
  bottom: BottomTab
  /** The Source monitor has a place. */
  source: boolean
  /**
   * Widths of a design aren't clamped by defaultLayout, so they have to lie within SASH
   * themselves.
   */
  sidebarWidth: number
  rightWidth: number
  /**
   * Left out, it means thumbnails.
   */
  projectView?: FileView
}

/** The window's arrangement as it stands. */
export interface LayoutState {
  /**
   * Names a panel even while the bar is closed.
   */
  left: string
  /**
   * What is wanted, not what a narrow window leaves on show.
   */
  leftOpen: boolean
  right: string
  rightOpen: boolean
  bottom: BottomTab
  meters: boolean
  source: boolean
  sidebarWidth: number
  rightWidth: number
  projectView: FileView
}

/**
 * Spread before a design's own `source`, so that a later `source: false` wins.
 */
const timeline = { bottom: "timeline", source: true } as const

export const LAYOUTS: readonly LayoutDef[] = [
  {
    id: "assembly",
    title: "Assembly",
    digit: "2",
    left: ["assets"],
    right: [],
    ...timeline,
    sidebarWidth: 420,
    rightWidth: 360,
    projectView: "thumbnails",
  },
  {
    id: "editing",
    title: "Editing",
    digit: "1",
    left: ["layers"],
    right: ["properties"],
    ...timeline,
    sidebarWidth: 240,
    rightWidth: 360,
  },
  {
    id: "color",
    title: "Color",
    digit: "3",
    left: ["scopes", "assets"],
    right: ["color", "effects"],
    ...timeline,
    source: false,
    sidebarWidth: 300,
    rightWidth: 360,
  },
  {
    id: "effects",
    title: "Effects",
    digit: "4",
    left: ["effects"],
    right: ["effects"],
    ...timeline,
    source: false,
    sidebarWidth: 280,
    rightWidth: 520,
  },
  {
    id: "audio",
    title: "Audio",
    digit: "5",
    left: ["assets"],
    right: ["effects"],
    bottom: "mixer",
    source: false,
    sidebarWidth: 240,
    rightWidth: 400,
  },
]

/**
 * The assertion holds only while every LayoutId has an entry in LAYOUTS. The compiler won't notice
 * one that lacks it.
 */
export const layoutDef = (id: LayoutId): LayoutDef => LAYOUTS.find((layout) => layout.id === id)!

export const isLayout = (id: unknown): id is LayoutId => LAYOUTS.some((layout) => layout.id === id)

/** The design as an arrangement, with the panels that there are. */
export function defaultLayout(def: LayoutDef, has: typeof isOffered = isOffered): LayoutState {
  const { bottom, source, sidebarWidth, rightWidth, projectView = "thumbnails" } = def
  // The first panel on offer wins: color shows assets when scopes isn't there. With none on offer
  // the bar is closed, and the name below is only a placeholder.
  const left = def.left.find((id) => has("left", id))
  const right = def.right.find((id) => has("right", id))
  return {
    left: left ?? "layers",
    leftOpen: left !== undefined,
    right: right ?? "properties",
    rightOpen: right !== undefined,
    bottom,
    meters: true,
    source,
    sidebarWidth,
    rightWidth,
    projectView,
  }
}

/** A remembered arrangement read back: what is missing, out of range or unknown is as designed. */
export function readLayout(kept: unknown, def: LayoutDef, has: typeof isOffered = isOffered): LayoutState {
  const design = defaultLayout(def, has)
  // Anything but a record, such as undefined for a layout with no entry, gives the plain design.
  if (!isRecord(kept)) return design
  const panel = (dock: Dock, id: unknown, other: string) => (typeof id === "string" && has(dock, id) ? id : other)
  const flag = (value: unknown, other: boolean) => (typeof value === "boolean" ? value : other)
  // A number out of range is pulled to the nearest limit, so 9999 becomes 900 for the sidebar and
  // -4 becomes 260 on the right. NaN has to be turned away first, as it would pass through min and
  // max.
  const width = (value: unknown, other: number, { min, max }: { min: number; max: number }) =>
    typeof value === "number" && Number.isFinite(value) ? Math.max(min, Math.min(max, value)) : other
  // The fallback may itself be a panel that isn't offered, which is why `leftOpen` asks `has` once
  // more: a stored true must not open a bar with nothing to show.
  const left = panel("left", kept.left, design.left)
  const right = panel("right", kept.right, design.right)
  return {
    left,
    leftOpen: has("left", left) && flag(kept.leftOpen, design.leftOpen),
    right,
    rightOpen: has("right", right) && flag(kept.rightOpen, design.rightOpen),
    bottom: kept.bottom === "timeline" || kept.bottom === "mixer" ? kept.bottom : design.bottom,
    meters: flag(kept.meters, design.meters),
    source: flag(kept.source, design.source),
    sidebarWidth: width(kept.sidebarWidth, design.sidebarWidth, SASH.sidebar),
    rightWidth: width(kept.rightWidth, design.rightWidth, SASH.right),
    projectView: isFileView(kept.projectView) ? kept.projectView : design.projectView,
  }
}

/**
 * Compares by identity, which is enough while each field is a string, number or boolean. An object
 * field would count as changed whenever it was rebuilt, and the layout would then be stored even
 * when it is as designed.
 */
export function sameLayout(a: LayoutState, b: LayoutState): boolean {
  return (Object.keys(a) as (keyof LayoutState)[]).every((key) => a[key] === b[key])
}
