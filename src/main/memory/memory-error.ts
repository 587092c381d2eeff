import { Failure } from "../../shared/failure"

/** Refuses a change of memory or of skills, with what an agent needs to try again. */
export class MemoryError extends Failure {
  constructor(
    message: string,
    readonly extra: { currentEntries?: readonly string[]; usage?: string } = {},
    code: "invalid-input" | "conflict" = "invalid-input",
  ) {
    super(code, message)
  }
}
