import { isRecord } from "./is-record"

export type FailureCode =
  | "invalid-input"
  | "not-found"
  | "unavailable"
  | "conflict"
  | "busy"
  | "no-project"
  | "canceled"
  | "timeout"
  | "failed"
  | "unsupported"
  | "rate-limited"
  | "network"
  | "blocked"
  | "in-use"
  | "wrong-kind"

/** What programs go by where a code says too little: they never read sentences. */
export interface FailureData {
  /** The project's source has to be mended first. */
  doesNotCompile?: boolean
  /** The part of a scene that was asked for isn't there. */
  isBadRange?: boolean
  /** The video channel has nothing of the kind that was asked for. */
  hasNoTab?: boolean
  /** The id of the job that is in the way. */
  job?: string
  /** What agents are told besides the sentence, which people read as well. */
  advice?: string
  /** What agents are told in place of the sentence, which speaks to a person who chose what was there. */
  forAgents?: string
}

/** What went wrong, as a code for programs and as sentences that tell a person or an agent what to do next. */
export class Failure extends Error {
  override readonly name = "Failure"

  constructor(
    readonly code: FailureCode,
    message: string,
    readonly data?: FailureData,
  ) {
    super(message)
  }
}

/** Also of a failure that came from another process. */
export function failureData(error: unknown): FailureData {
  const { data } = Object(error) as { data?: unknown }
  return isRecord(data) ? data : {}
}

/** What a caller gave can't be used; the sentence says what to give instead. */
export function invalidInput(sentence: string, data?: FailureData): Failure {
  return new Failure("invalid-input", sentence, data)
}

/** Somebody called it off. */
export const canceled = () => new Failure("canceled", "Canceled")
