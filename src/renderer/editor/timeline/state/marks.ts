import { type Accessor, createEffect, createSignal, on } from "solid-js"
import type { SourceFile } from "../../../host/media/sources"
import type { Edge } from "../../cuts/clips/timed"
import type { Tool, TrimKind } from "../../lanes/tools"
import type { Clip, Side } from "../../lanes/tracks"
import type { Selection } from "../../project/selection/selection"

/** What a press at the pointer would take hold of. */
export interface Hover {
  lane: string
  /** A key can change the tool while the pointer rests. */
  tool: Tool
  /** Where the razor would cut. */
  time?: number
  clip?: Clip
  edge?: Edge
  kind?: TrimKind
}

/** Clips as they would land on other lanes. */
export interface Ghost {
  side: Side
  clips: readonly { lane: number; start: number; end: number; label: string }[]
}

/** What a drag has come to, beside the pointer. */
export interface Readout {
  x: number
  y: number
  lines: readonly string[]
  /** Why letting go here writes nothing. */
  error?: string
}

/** Frames of the media around a cut that a drag moves. */
export interface TrimView {
  title: string
  frames: readonly TrimFrame[]
}

export interface TrimFrame {
  label: string
  /** Nothing where there is no picture. */
  file?: SourceFile
  /** Seconds of the file. */
  time: number
}

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** What the timeline shows for a moment, while somebody points at it or drags. */
export interface Marks {
  /** The time that a drag snapped to. */
  snapLine: Accessor<number | null>
  setSnapLine(time: number | null): void
  /** Counted from the corner of the lanes. */
  marquee: Accessor<Box | null>
  setMarquee(box: Box | null): void
  ghost: Accessor<Ghost | null>
  setGhost(ghost: Ghost | null): void
  /** The clip that an effect would go on. */
  aimed: Accessor<Clip | null>
  setAimed(clip: Clip | null): void
  hover: Accessor<Hover | null>
  setHover(hover: Hover | null): void
  readout: Accessor<Readout | null>
  setReadout(readout: Readout | null): void
  trimView: Accessor<TrimView | null>
  setTrimView(view: TrimView | null): void
  /** The lane or clip whose name is being typed: a lane's id, or a clip's `renameKey`. */
  renaming: Accessor<string | null>
  setRenaming(key: string | null): void
  /** The timecode is being typed. */
  editingTime: Accessor<boolean>
  setEditingTime(isEditing: boolean): void
  /** The lane whose head was pressed last, until the selection changes. */
  headLane: Accessor<string | null>
  setHeadLane(lane: string | null): void
}

export function createMarks(selection: Selection): Marks {
  const [snapLine, setSnapLine] = createMark<number | null>(null)
  const [marquee, setMarquee] = createMark<Box | null>(null)
  const [ghost, setGhost] = createMark<Ghost | null>(null)
  const [aimed, setAimed] = createMark<Clip | null>(null)
  const [hover, setHover] = createMark<Hover | null>(null, isSameHover)
  const [readout, setReadout] = createMark<Readout | null>(null)
  const [trimView, setTrimView] = createMark<TrimView | null>(null)
  const [renaming, setRenaming] = createMark<string | null>(null)
  const [editingTime, setEditingTime] = createMark(false)
  const [headLane, setHeadLane] = createMark<string | null>(null)
  createEffect(on(selection.sources, () => setHeadLane(null), { defer: true }))

  return {
    ...{ snapLine, setSnapLine, marquee, setMarquee, ghost, setGhost, aimed, setAimed, hover, setHover },
    ...{ readout, setReadout, trimView, setTrimView },
    ...{ renaming, setRenaming, editingTime, setEditingTime, headLane, setHeadLane },
  }
}

function createMark<Value>(first: Value, equals?: (a: Value, b: Value) => boolean) {
  const [value, setValue] = createSignal(first, equals && { equals })
  return [value, (next: Value): void => void setValue(() => next)] as const
}

function isSameHover(a: Hover | null, b: Hover | null): boolean {
  if (!a || !b) return a === b
  return (["lane", "tool", "time", "edge", "kind"] as const).every((key) => a[key] === b[key]) && a.clip === b.clip
}
