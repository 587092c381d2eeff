import type { FailureCode, FailureData } from "../../shared/failure"

// What the app and its processes say to each other. One record of handlers gives every call its types at both ends.

/** How far a job is. Most have stages, and some count in them. */
export interface Report {
  stage: string
  done?: number
  total?: number
}

export type Tell = (report: Report) => void

/** All that a process can do. A job and its answer are copied on their way. */
export type Work = Record<string, (job: never, tell: Tell) => unknown>

export type Job<Handlers extends Work, Name extends keyof Handlers> = Parameters<Handlers[Name]>[0]
export type Answer<Handlers extends Work, Name extends keyof Handlers> = Awaited<ReturnType<Handlers[Name]>>

/** The pipe that a child process watches: the system closes it when the app ends, killed or not. */
export const LIFELINE = 4

export interface Request {
  requestId: string
  type: string
  job: unknown
}

export type Reply = { requestId: string } & (
  | { type: "progress"; report: Report }
  | { type: "result"; answer: unknown }
  | { type: "error"; message: string; code?: FailureCode; data?: FailureData }
)
