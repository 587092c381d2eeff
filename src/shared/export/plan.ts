import { invalidInput } from "../failure"
import { round } from "../numbers"
import { FPS, parseTime, snapToFrame } from "../time"
import type { OfflineMedia } from "./offline"
import type { Normalized } from "./settings"

// What the hidden worker, which draws an export's frames, tells the main process, which encodes them.

/** What the worker is asked to draw. */
export interface ExportOrder extends ReturnType<typeof workerExportArgs> {
  projectId: string
  /** The scene's. */
  id: string
  jobId: string
  range?: ExportRange
}

export function workerExportArgs({ video }: Normalized) {
  const { resolution, width, height, fps, enabled } = video
  return { resolution, width, height, fps, video: enabled !== false }
}

export interface ExportPlan {
  width: number
  height: number
  /** The exact rate: 30000/1001, not 29.97. */
  fps: number
  frames: number
  /** Seconds. */
  duration: number
  audio: AudioClip[]
  /** The scene has no fill, so what nothing covers is transparent. */
  alpha: boolean
  offline?: OfflineMedia[]
  /** The paths of all files that it plays. */
  plays?: string[]
}

/** One stretch of sound. Its times in the output count from the export's start. */
export interface AudioClip {
  path: string
  /** Seconds in the output. */
  at: number
  duration: number
  /** Seconds in the file. */
  sourceStart: number
  /** Seconds of the file per second of output. */
  rate: number
  /** The clip's volume with the scene's; minus infinity is silent. */
  volumeDb: number
  /** The scene's part of `volumeDb` and of every value in `volumeTrack`. */
  sceneDb: number
  /** The element's address. */
  source?: string
  volumeTrackSource?: string
  volumeTrack?: SampledTrack
  /** -100 is left, 100 right. */
  pan?: number
  panTrack?: SampledTrack
  fades?: readonly SampledFade[]
  channels?: number
  /** Which of the file's sound tracks plays, where it isn't the first. */
  track?: number
}

/** Its levels lie evenly between its start and its end, as shares of the clip's own. Outside, the nearest one holds. */
export interface SampledFade {
  /** Seconds since the clip's start in the output; one that the export's range cuts off starts before it. */
  start: number
  seconds: number
  levels: readonly number[]
}

/** A keyframed value every 10 ms, each with its seconds from the clip's start in the output. */
export type SampledTrack = readonly (readonly [seconds: number, value: number])[]

/** The part of a scene that is asked for, as it was written: only who knows the scene's rate can read frames. */
export type ExportRange = readonly [start: number | string, end: number | string]

/** The stretch of the scene that an export covers, in seconds. An end below 0 counts back from the scene's end. */
export function exportSpan(
  workArea: readonly [number, number],
  duration: number,
  range?: ExportRange,
  fps = FPS,
): [number, number] {
  if (!range) return [...workArea]
  const start = snapToFrame(parseTime(range[0], fps) ?? 0, fps)
  const given = parseTime(range[1], fps) ?? duration
  const end = Math.min(duration, snapToFrame(given < 0 ? duration + given : given, fps))
  if (start >= duration) {
    throw invalidInput(
      `The range starts at ${round(start)} s, but the scene lasts only ${round(duration)} s. Pass a start inside it.`,
      { isBadRange: true },
    )
  }
  if (end <= start) {
    throw invalidInput(
      `The range from ${round(start)} s to ${round(end)} s is empty in a scene of ${round(duration)} s. Pass an end after the start.`,
      { isBadRange: true },
    )
  }
  return [start, end]
}
