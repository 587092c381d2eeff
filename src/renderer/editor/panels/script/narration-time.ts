// Where the beats of a narration play in a scene, and what the panel says of them.

import type { Answered } from "../../../../main/ipc/channels"
import type { Props } from "../../../../runtime/scene/node"
import { writtenTime } from "../../../../shared/time"

export type ScriptView = Answered<"project:script">
export type BeatView = ScriptView["beats"][number]

/** How many beats have been read, of all; no total until the first one has. */
export interface Run {
  done: number
  total: number
}

/** Where a clip of the narration plays. */
export interface Placement {
  /** Seconds of its scene. */
  start: number
  rate: number
  /** Seconds of the narration at which the clip begins. */
  sourceIn: number
}

export const placement = ({ playbackRate, sourceIn }: Props, start: number): Placement => ({
  start,
  rate: Number(playbackRate) || 1,
  sourceIn: writtenTime(sourceIn) ?? 0,
})

export const sceneTimeOf = ({ start, rate, sourceIn }: Placement, time: number) => start + (time - sourceIn) / rate

/** The beat that plays at a time of the scene; none between two. */
export function beatAt(
  beats: readonly BeatView[],
  { start, rate, sourceIn }: Placement,
  sceneTime: number,
): BeatView | undefined {
  const time = sourceIn + (sceneTime - start) * rate
  return beats.find((beat) => beat.start !== undefined && beat.start <= time && time < beat.end!)
}

/** What the voice button offers. */
export function voiceAction(
  { voice, error, beats, stale }: Pick<ScriptView, "voice" | "error" | "beats" | "stale">,
  run: Run | null,
): { label: string; isEnabled: boolean } {
  const offer = (label: string, isEnabled = true) => ({ label, isEnabled })
  if (run)
    return offer(run.total ? `Voicing ${Math.min(run.done + 1, run.total)} of ${run.total}...` : "Voicing...", false)
  const unread = beats.filter(({ state }) => state !== "voiced").length
  if ("error" in voice || error || beats.length === 0) return offer("Voice Script", false)
  if (!stale) return offer("Narration Up to Date", false)
  if (unread === 0) return offer("Update Narration")
  if (unread === beats.length) return offer("Voice Script")
  return offer(unread === 1 ? "Voice 1 Beat" : `Voice ${unread} Beats`)
}

/** "42s", or "1:24" from a minute on. */
export function clock(seconds: number): string {
  const whole = Math.round(seconds)
  return whole < 60 ? `${whole}s` : `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`
}

/** Which beats begin elsewhere than the picture was cut to. */
export function movedNote(moved: readonly { beat: number; by: number }[]): string | null {
  const [first] = moved
  if (!first) return null
  const isAlike = moved.every(({ by }) => Math.abs(by - first.by) < 0.05)
  const by = isAlike ? `${Math.abs(first.by).toFixed(1)} s ${first.by > 0 ? "later" : "earlier"}` : "at new times"
  const isOne = moved.every(({ beat }) => beat === first.beat)
  const who = isOne ? `Beat ${first.beat + 1} now starts` : `Beats from ${first.beat + 1} on now start`
  return `${who} ${by}.`
}
