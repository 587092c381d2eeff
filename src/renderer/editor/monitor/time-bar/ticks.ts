export interface Tick {
  frame: number
  isLabelled: boolean
}

type RulerTicks = (from: number, to: number, pixelsPerSecond: number, fps: number) => readonly Tick[]

let ruler: RulerTicks = () => []

/** Time bars have the ticks of the timeline's ruler, which stands above this room: the window hands them over. */
export function offerTicks(ticks: RulerTicks): void {
  ruler = ticks
}

export const rulerTicks: RulerTicks = (...view) => ruler(...view)
