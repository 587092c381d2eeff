/*
 * Builds three plain objects from a job: one for the editor, one for agents, and one for whoever
 * waits until the file is there. Nothing here changes the job, and the first two read it as it
 * stands at the call. The two for agents and finished files pass the audio through the same
 * helpers, which drop one kind of notes and add warnings.
 */
import { stat } from "node:fs/promises"
import type { ExportedAudio, JobView } from "../../../shared/export/job"
import type { OfflineMedia } from "../../../shared/export/offline"
import { audioOnly } from "../../../shared/export/settings"
import { exactRate } from "../../../shared/frame-rate"
import { round } from "../../../shared/numbers"
import { audioWarnings } from "../mix/loudness-notes"
import { normalizeConfig } from "../target"
import { type Job, refusedOffline } from "./job"

// What others are told of a job. Fields without a value don't reach them.

/** The job as the editor sees it. */
export function publicJob(job: Job): JobView {
  const { id, projectId, sceneId, path, state, progress, error, failure, offline, audio, stage, startedAt } = job
  return {
    jobId: id,
    projectId,
    scene: sceneId,
    path,
    state,
    progress: round(progress),
    error,
    failure,
    offline,
    isRefused: refusedOffline(job) || undefined,
    audio,
    stage: stage && { ...stage, progress: round(stage.progress) },
    startedAt: new Date(startedAt).toISOString(),
  }
}

/**
 * Every state a job can have needs an entry, as `toolJob` looks it up directly. Waiting and
 * working both read as "running"; the finer state goes out beside it.
 */
const STATUS = {
  queued: "running",
  rendering: "running",
  encoding: "running",
  done: "completed",
  failed: "failed",
  canceled: "canceled",
} as const

/** The job as agents see it. */
export function toolJob(job: Job) {
  const { id, projectId, sceneId, path, state, progress, error, offline, audio, stage, startedAt } = job
  // Progress is a whole percentage here, 0.426 becoming 43, while the editor gets the rounded
  // fraction.
  return {
    id,
    projectId,
    path,
    status: STATUS[state],
    progress: Math.round(progress * 100),
    ...(error && { error }),
    ...(offline && { offline }),
    ...(audio && { audio: forAgents(audio) }),
    ...(stage && { stage: "measuring loudness" }),
    ...warningsOf(audio),
    jobId: id,
    scene: sceneId,
    state,
    startedAt: new Date(startedAt).toISOString(),
  }
}

interface FinishedExport {
  path: string
  width: number
  height: number
  duration: number
  fps?: number
  /** The exact rate: "30000/1001". */
  frameRate?: string
  /** Bytes. */
  size: number
  offline?: OfflineMedia[]
  audio?: ExportedAudio
  warnings?: string[]
}

/** Waits for the job's file and tells what it is. */
export async function finishJob(job: Job): Promise<FinishedExport> {
  // Rejects with the job's error if it failed or was canceled, so the file is only looked up after
  // a success.
  await job.finished
  const { path, width = 0, height = 0, duration = 0, fps, offline, audio } = job
  const { format, video } = normalizeConfig(job.config, path)
  // Sound alone has no frame rate, even if the job carries one.
  const rate = fps && !audioOnly(format) && video.enabled !== false ? exactRate(fps) : undefined
  return {
    path,
    width,
    height,
    duration: round(duration, 6),
    ...(rate && { fps: round(rate.value), frameRate: rate.text }),
    size: (await stat(path)).size,
    ...(offline && { offline }),
    ...(audio && { audio: forAgents(audio) }),
    ...warningsOf(audio),
  }
}

/**
 * Taking `plainNotes` out by destructuring makes a new object, so the job keeps its notes and the
 * editor still gets them.
 */
const forAgents = ({ plainNotes, ...audio }: ExportedAudio): ExportedAudio => audio

/**
 * Gives an object to spread: without warnings it is empty, and the key is absent rather than an
 * empty list.
 */
function warningsOf(audio: ExportedAudio | undefined): { warnings?: string[] } {
  const warnings = audioWarnings(audio)
  return warnings.length > 0 ? { warnings } : {}
}
