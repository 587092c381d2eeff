/*
 * Sets and visits the in and out marks and the markers of the item on show. Both lie in one record
 * of the memory under the item's key, so each write copies that record and changes only its own
 * part. New marks take their time from the Source monitor's clock, snapped to a frame.
 */
import { editPoint, type Marks, markedRange, outFrame, withIn, withOut } from "../marks/marks"
import type { ShownItem } from "./shown-item"
import type { SourceMemory } from "./source-memory"
import type { SourcePlayback } from "./source-playback"

/** What is marked on the item that the Source monitor shows. Every item keeps its own. */
export interface SourceMarking {
  marks(): Marks
  /** Without `isDone` they show, and are not kept. */
  setMarks(marks: Marks, isDone?: boolean): void
  markIn(): void
  markOut(): void
  goIn(): void
  goOut(): void
  markers(): readonly number[]
  addMarker(): void
  removeMarker(time: number): void
  nextMarker(isForward: boolean): void
}

/** Closer markers are one. */
const SAME_MARKER_S = 0.001
const NO_MARKERS: readonly number[] = []

export const marksOf = ({ item }: Pick<ShownItem, "item">, memory: SourceMemory): Marks => {
  const shown = item()
  const { in: start, out } = shown ? memory.marksOf(shown.key) : {}
  return { ...(start !== undefined && { in: start }), ...(out !== undefined && { out }) }
}

export function createSourceMarks(
  memory: SourceMemory,
  { item, duration, fps, snap }: Pick<ShownItem, "item" | "duration" | "fps" | "snap">,
  { time, setTime }: Pick<SourcePlayback, "time" | "setTime">,
): SourceMarking {
  const marks = () => marksOf({ item }, memory)
  const markers = () => (item() && memory.marksOf(item()!.key).markers) ?? NO_MARKERS

  function setMarks({ in: start, out }: Marks, isDone = true): void {
    const shown = item()
    // A mark left undefined still overrides the old one from the spread; that is how it is
    // cleared, while the markers stay.
    if (shown) memory.setMarks(shown.key, { ...memory.marksOf(shown.key), in: start, out }, isDone)
  }

  function setMarkers(markers: readonly number[]): void {
    const shown = item()
    if (shown) memory.setMarks(shown.key, { ...memory.marksOf(shown.key), markers })
  }

  return {
    marks,
    setMarks,
    markIn: () => setMarks(withIn(marks(), snap(time()))),
    // The frame under the playhead belongs to the range, so the out mark lies one frame length
    // behind its start.
    markOut: () => setMarks(withOut(marks(), snap(time()), 1 / fps())),
    goIn: () => setTime(markedRange(marks(), duration()).start),
    goOut: () => setTime(outFrame(marks(), duration(), 1 / fps())),
    markers,
    addMarker() {
      const at = snap(time())
      // A marker within a millisecond of the new one gives way to it, so marking a frame twice
      // leaves one.
      const others = markers().filter((marker) => Math.abs(marker - at) > SAME_MARKER_S)
      setMarkers([...others, at].sort((a, b) => a - b))
    },
    // Compares exactly: the time has to be one that markers() gave.
    removeMarker: (at) => setMarkers(markers().filter((marker) => marker !== at)),
    nextMarker(isForward) {
      const next = editPoint(markers(), time(), isForward)
      if (next !== undefined) setTime(next)
    },
  }
}
