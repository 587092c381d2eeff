// The files that a timeline links to.

import { posix } from "node:path"
import type { HandoffClip } from "../../../../shared/handoff/plan"
import { type FrameClock, frameClock } from "./clock"

/** What probing a file says; whatever is absent is unknown. */
export interface SourceFacts {
  /** Seconds. */
  duration?: number
  width?: number
  height?: number
  /** A standard rate. */
  fps?: number
  sampleRate?: number
  channels?: number
  /** The file's own start timecode in seconds. */
  timecode?: number
  /** The same as the file writes it. */
  timecodeLabel?: string
  dropFrame?: boolean
}

export type FactsByPath = ReadonlyMap<string, SourceFacts>

/** A file with all that its clips need of it. */
export interface HandoffFile {
  path: string
  facts: SourceFacts
  isStill: boolean
  hasVideo: boolean
  hasAudio: boolean
  fps: number
  clock: FrameClock
  /** Its frames are those of the scene. */
  hasSceneRate: boolean
  seconds: number
  /** Its first frame by its own timecode, and how many there are; a still has none. */
  start: number
  frames: number
}

/**
 * The file of these clips. Its first clip may use less of it than a later one, such as only its sound, and what the
 * file is not said to have, that later clip would miss.
 */
export function describeSource(clips: readonly HandoffClip[], allFacts: FactsByPath, sceneFps: number): HandoffFile {
  const { path } = clips[0]!
  const facts = allFacts.get(path) ?? {}
  const isStill = clips.every(({ kind }) => kind === "image")
  const fps = (isStill ? undefined : facts.fps) ?? sceneFps
  const clock = frameClock(fps)
  const seconds = facts.duration ?? Math.max(...clips.map((clip) => clip.sourceIn + clip.duration * clip.rate))
  return {
    path,
    facts,
    isStill,
    hasVideo: clips.some(({ kind, hasVideo }) => kind !== "audio" && hasVideo),
    hasAudio: clips.some(({ hasAudio }) => hasAudio),
    fps,
    clock,
    hasSceneRate: clock.value === frameClock(sceneFps).value,
    seconds,
    start: clock.frames(facts.timecode ?? 0),
    frames: isStill ? 0 : Math.max(1, clock.frames(seconds)),
  }
}

export function fileName(path: string): string {
  return posix.basename(slashed(path))
}

export function fileStem(path: string): string {
  return posix.parse(slashed(path)).name
}

export function fileUrl(path: string, host = ""): string {
  const encoded = slashed(path)
    .split("/")
    .map((part, i) => (i === 0 && /^[a-z]:$/i.test(part) ? part : encodeURIComponent(part.toWellFormed())))
    .join("/")
  return `file://${host}${encoded.startsWith("/") ? "" : "/"}${encoded}`
}

/** A backslash parts a Windows path; elsewhere it belongs to a name. */
function slashed(path: string): string {
  return path.startsWith("/") ? path : path.replaceAll("\\", "/")
}
