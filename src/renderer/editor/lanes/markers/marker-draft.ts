// A marker as its dialog shows it: all text, until it is read back.

import { type Marker, markerColor } from "../../../../runtime/timing/markers"
import { round } from "../../../../shared/numbers"
import type { Props } from "../../../../shared/source/edits"
import { frameBase, smpte } from "../../../../shared/time"

export interface MarkerDraft {
  name: string
  comment: string
  /** "HH:MM:SS:FF". */
  time: string
  /** Empty for a marker of one moment. */
  duration: string
  /** A colour's name or hex. */
  color: string
}

export function draftOf({ name, comment, time, duration, label }: Marker, fps: number): MarkerDraft {
  return { name, comment, time: smpte(time, fps), duration: duration > 0 ? smpte(duration, fps) : "", color: label }
}

/** The props that somebody changed since `from`, or a sentence that says what can't be read. */
export function draftProps(draft: MarkerDraft, fps: number, from: MarkerDraft): { props: Props } | { error: string } {
  const time = readTimecode(draft.time, fps)
  const duration = draft.duration.trim() === "" ? 0 : readTimecode(draft.duration, fps)
  if (time === undefined) return { error: "Enter the time as HH:MM:SS:FF." }
  if (duration === undefined) {
    return { error: "Enter the duration as HH:MM:SS:FF, or leave it empty for a point marker." }
  }
  if (!markerColor(draft.color)) return { error: "Pick a colour." }
  const props = {
    time: round(time),
    duration: duration > 0 ? round(duration) : undefined,
    name: draft.name || undefined,
    comment: draft.comment || undefined,
    color: draft.color,
  }
  const changed = Object.entries(props).filter(([field]) => {
    const name = field as keyof MarkerDraft
    return draft[name] !== from[name]
  })
  return { props: Object.fromEntries(changed) }
}

/** Seconds of a timecode that is written in full. Nothing is carried over: there is no second 60. */
export function readTimecode(text: string, fps: number): number | undefined {
  const fields = /^(\d\d):(\d\d):(\d\d):(\d\d)$/.exec(text.trim())?.slice(1).map(Number)
  if (!fields) return undefined
  const [hours, minutes, seconds, frames] = fields as [number, number, number, number]
  const base = frameBase(fps)
  if (minutes > 59 || seconds > 59 || frames >= base) return undefined
  return (((hours * 60 + minutes) * 60 + seconds) * base + frames) / fps
}
