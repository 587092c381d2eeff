import { within } from "../../shared/within"
import type { QuestionBox } from "./question-box"
import type { TurnOutcome } from "./session"

/** A turn of a program that stays for the next one. A driver adds what its protocol tells of it. */
export class Turn {
  /** Somebody wants it to end. */
  isStopping = false
  end!: (outcome: TurnOutcome) => void
  readonly outcome = new Promise<TurnOutcome>((end) => {
    this.end = end
  })

  /** Has `ask` tell the program to stop, and gives it a moment to do so. */
  async stop(box: QuestionBox, ask: () => void, graceMs: number): Promise<void> {
    this.isStopping = true
    box.cancelAll()
    ask()
    await within(graceMs, this.outcome)
  }
}
