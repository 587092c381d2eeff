import type { ScrubClock } from "../time-bar/scrub-clock"
import type { MonitorName } from "../view/monitor-view"

/** What the footer of a monitor shows and does, beside its time bar. */
export interface MonitorClock extends ScrubClock {
  which: MonitorName
  /** There is something to play. */
  ready(): boolean
  playing(): boolean
  /** Seconds of the marked range. */
  span(): number
  /** "fit", or percents as digits. */
  zoom(): string
  setZoom(zoom: string): void
  loop(): boolean
  setLoop(isLooping: boolean): void
  loopLabel: string
}
