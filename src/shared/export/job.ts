import type { OfflineMedia } from "./offline"

// An export as the windows see it.

export const STATES = ["queued", "rendering", "encoding", "done", "failed", "canceled"] as const
const RUNNING = ["queued", "rendering", "encoding"] as const

export type JobState = (typeof STATES)[number]

/** Done, failed and canceled are final: another try is another job. */
export const isEnded = ({ state }: { state: JobState }) => !(RUNNING as readonly JobState[]).includes(state)

/** What became of a job that was still running when the app ended. */
export const CUT_OFF =
  "Pelmor stopped before this export finished (it quit or crashed), so nothing was written. Retry to export it again"
/** Its error, which agents read, too. */
export const INTERRUPTED = `${CUT_OFF}; the logs tool says why it stopped.`

/** Why an export failed, where people can do something about it. Its error says the same to agents. */
export type ExportFailure =
  | { why: "interrupted" | "disk" | "source" | "range" | "no-scene" }
  | { why: "forbidden" | "no-folder"; path: string }
  | { why: "encoder"; reason: string }

/** What people and agents read where the folder is what has to change. */
export function placeSentence(failure: ExportFailure | undefined): string | undefined {
  if (failure?.why === "forbidden") {
    return `Pelmor may not write to ${failure.path}. Choose a folder you own, then export again.`
  }
  if (failure?.why === "no-folder") return `${failure.path} does not exist. Choose another folder, then export again.`
}

/** The sound of the written file, as measured. */
export interface ExportedAudio {
  lufs: number | null
  /** In dBTP. */
  truePeak: number | null
  /** The LUFS asked for; null where the mix kept its own level. */
  target: number | null
  gainDb?: number
  /** What was found before the file was written, for agents. */
  notes?: string[]
  /** The same for people, who have none of the tools that agents have. */
  plainNotes?: string[]
}

/** What a job does before its frames start. */
export interface JobStage {
  kind: "loudness"
  progress: number
}

export interface JobView {
  jobId: string
  projectId: string
  /** The scene's id. */
  scene: string
  path: string
  state: JobState
  /** From 0 to 1. */
  progress: number
  error?: string
  failure?: ExportFailure
  offline?: OfflineMedia[]
  /** It failed only for what it would lack: nobody has said yet that it may. */
  isRefused?: boolean
  audio?: ExportedAudio
  stage?: JobStage
  /** ISO 8601. */
  startedAt: string
}
