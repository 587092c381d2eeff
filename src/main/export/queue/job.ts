import { randomUUID } from "node:crypto"
import type { ExportedAudio, ExportFailure, JobStage, JobState } from "../../../shared/export/job"
import type { MadeFrom } from "../../../shared/export/made-from"
import type { OfflineMedia } from "../../../shared/export/offline"
import type { ExportRange } from "../../../shared/export/plan"
import type { ExportConfig } from "../../../shared/export/settings"
import { Failure } from "../../../shared/failure"
import type { Encoder } from "../encoder"

export interface ExportRequest {
  /** The registry's own id. */
  projectId: string
  sceneId: string
  /** The absolute path of the target. */
  path: string
  /** As asked for; read through `normalizeConfig`. */
  config: ExportConfig
  range?: ExportRange
  /** The file is wanted even with media offline. */
  allowOffline?: boolean
  /** A throwaway render: never shown, listed or kept. */
  scratch?: boolean
}

/** One export, from the request until long after its end. */
export interface Job extends ExportRequest {
  readonly id: string
  state: JobState
  /** From 0 to 1. */
  progress: number
  /** How many frames will come, and how many have. */
  frames: number
  framesDone: number
  /** Milliseconds since the Unix epoch. */
  startedAt: number
  endedAt?: number
  error?: string
  failure?: ExportFailure
  /** Media in the exported range that can't be read. */
  offline?: OfflineMedia[]
  audio?: ExportedAudio
  madeFrom?: MadeFrom
  /** The stamp of the file that stood at the path when it was asked for. */
  replaces?: string
  /** The finished file's stamp. */
  written?: string
  stage?: JobStage
  width?: number
  height?: number
  fps?: number
  duration?: number
  encoder?: Encoder
  /** Its finished file is being moved into place: too late to stop. */
  isLanding?: boolean
  /** Aborted when the job fails or is canceled; whatever works for it ends then. */
  readonly stop: AbortController
  /** Fails with the job's error. By then nothing is left of a file that did not get finished. */
  readonly finished: Promise<void>
  /** Settles `finished` by the state that the job has ended in. */
  settle(): void
}

/** A new job, or one that is known from an earlier run. */
export function newJob(request: ExportRequest, known: Partial<Job> = {}): Job {
  let settle = () => {}
  const finished = new Promise<void>((resolve, reject) => {
    settle = () => (job.state === "done" ? resolve() : reject(endOf(job)))
  })
  // Whoever waits hears of a failure; often nobody does.
  finished.catch(() => {})
  const job: Job = {
    ...request,
    id: randomUUID(),
    state: "queued",
    progress: 0,
    frames: 0,
    framesDone: 0,
    startedAt: Date.now(),
    stop: new AbortController(),
    finished,
    settle,
    ...known,
  }
  return job
}

/** Whether a job failed only because media was offline and nobody had allowed that. */
export function refusedOffline(job: Job): boolean {
  return job.state === "failed" && !!job.offline && !job.allowOffline
}

function endOf({ state, error }: Job): Failure {
  return state === "failed" ? new Failure("failed", error ?? "") : new Failure("canceled", "Export canceled")
}
