import type { TimeFormat } from "../../ui/times/time-format"
import type { Marks } from "../marks/marks"

/** What a time bar shows and moves. */
export interface ScrubClock {
  /** Names the bar, as in "Source playhead". */
  label: string
  time(): number
  duration(): number
  fps(): number
  format(): TimeFormat
  setTime(time: number): void
  marks(): Marks
  /** `isDone` is false for each step of a drag, and true for the one that ends it. */
  setMarks(marks: Marks, isDone: boolean): void
  /** A drag has come back to where it began. */
  cancelMarks(): void
  flags(): readonly Flag[]
}

/** A marker on the bar. */
export interface Flag {
  time: number
  /** 0 for a single moment. */
  duration: number
  color: string
  title?: string
  open?(): void
  menu?(event: MouseEvent): void
}
