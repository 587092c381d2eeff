// How people watch their films on this machine, whatever project is open.

import { createStored } from "../../ui/stored"
import { TIME_FORMATS, type TimeFormat } from "../../ui/times/time-format"

/** Playback starts over at its end. */
export const [loop, setLoop] = createStored("pelmor:loop", true, (value) => typeof value === "boolean")

export const [timeFormat, setTimeFormat] = createStored<TimeFormat>("pelmor:time-format", "timecode", isTimeFormat)

function isTimeFormat(value: unknown): value is TimeFormat {
  return TIME_FORMATS.some((format) => format === value)
}
