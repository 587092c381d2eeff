// Start timecodes as cameras write them.

import { exactRate } from "../../../shared/frame-rate"
import { frameBase } from "../../../shared/time"

/** The seconds that a label such as "01:00:00;00" counts on its file's own clock. */
export function timecodeSeconds(label: string | undefined, fps: number | undefined): number | undefined {
  const fields = /^(\d+):(\d\d):(\d\d)[:;.,](\d\d)$/.exec(label?.trim() ?? "")
  if (!fields || !fps) return undefined
  const [hours, minutes, seconds, rest] = fields.slice(1).map(Number) as [number, number, number, number]
  const base = frameBase(fps)
  const minute = hours * 60 + minutes
  const counted = (minute * 60 + seconds) * base + rest
  // Drop-frame labels leave out a few numbers each minute, though not each tenth, to keep up with the clock on the wall.
  const isDropped = isDropFrameRate(fps) && dropFrameLabel(label!)
  const skipped = isDropped ? Math.round(base / 15) * (minute - Math.floor(minute / 10)) : 0
  return (counted - skipped) / exactRate(fps).value
}

export function dropFrameLabel(label: string): boolean {
  return /[;,]\d\d\s*$/.test(label)
}

export function isDropFrameRate(fps: number): boolean {
  const { den, value } = exactRate(fps)
  return den === 1001 && [30, 60].includes(Math.round(value))
}
