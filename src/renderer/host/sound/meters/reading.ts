import type { Loudness } from "./loudness"

/** The name under which the audio thread knows the meter. */
export const METER_PROCESSOR = "pelmor-meter"

/** What a meter says of the sound since it last spoke, some 30 times a second. */
export interface MeterReading {
  /** The highest sample of each side, in dBFS; minus infinity for silence. */
  peaks: number[]
  /** Of the whole mix only. */
  loudness?: Loudness
}

/** What a meter is told: to start a new measurement, or to end. */
export type MeterOrder = "reset" | "stop"

export interface MeterOptions {
  measuresLoudness: boolean
}
