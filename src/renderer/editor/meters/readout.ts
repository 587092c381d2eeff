// What the meters say in words and numbers. They say nothing that isn't heard right now.

import type { Loudness } from "../../host/sound/meters/loudness"

/** One row of the loudness readout. */
export interface ReadoutRow {
  term: string
  meaning: string
  value: keyof Loudness
  unit: string
}

export const READOUT: readonly ReadoutRow[] = [
  { term: "M", meaning: "momentary", value: "momentary", unit: "LUFS" },
  { term: "S", meaning: "short-term", value: "shortTerm", unit: "LUFS" },
  { term: "I", meaning: "integrated", value: "integrated", unit: "LUFS" },
  { term: "TP", meaning: "true peak", value: "truePeak", unit: "dBTP" },
]

export const loudnessText = (value: number | null | undefined) =>
  value != null && Number.isFinite(value) ? value.toFixed(1) : "-"

/** A louder peak can clip where the file is decoded or encoded again. */
export const isHotPeak = (truePeak: number | null | undefined) => truePeak != null && truePeak > -1

export interface MeterSituation {
  /** The page can run meters at all. */
  works: boolean
  playing: boolean
  rate: number
  /** Something was heard just now. */
  sounding: boolean
}

/** Why there is nothing to read; nothing while there is. */
export function meterStatus({ works, playing, rate, sounding }: MeterSituation): string | undefined {
  if (!works) return "Meters unavailable"
  if (!playing) return "Not playing"
  if (rate !== 1) return "No sound at this speed"
  return sounding ? undefined : "No sound here"
}
