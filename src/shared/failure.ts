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

/** What went wrong, as a code for programs and as sentences that tell a person or an agent what to do next. */
export class Failure extends Error {
  override readonly name = "Failure"

  constructor(
    readonly code: FailureCode,
    message: string,
  ) {
    super(message)
  }
}

/** What a caller gave can't be used; the sentence says what to give instead. */
export function invalidInput(sentence: string): Failure {
  return new Failure("invalid-input", sentence)
}
