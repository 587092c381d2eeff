import pLimit from "p-limit"
import { runProcess } from "../processes/run-process"
import { untilAborted } from "../processes/until-aborted"
import type { Answer, Job } from "../processes/work"
import { type CallOptions, MODEL_IDLE_MS, WorkProcess } from "../processes/work-process"
import type { ModelWork } from "./process"

/** Long recordings take as long as they need while the process still tells something. */
const SILENT_MS = 15 * 60_000

/** The process in which the app's models run. It does one thing at a time, and ends when there is nothing to do. */
export class ModelProcess {
  readonly #turn = pLimit(1)
  readonly #process: WorkProcess<ModelWork>

  constructor(script: string) {
    this.#process = new WorkProcess<ModelWork>({
      name: "The transcription engine",
      start: (listener) => runProcess(script, listener),
      silentMs: SILENT_MS,
      idleMs: MODEL_IDLE_MS,
    })
  }

  call<Name extends keyof ModelWork>(
    type: Name,
    job: Job<ModelWork, Name>,
    options: CallOptions = {},
  ): Promise<Answer<ModelWork, Name>> {
    const answer = this.#turn(() => this.#process.call(type, job, options))
    return untilAborted(answer, options.signal)
  }

  stop(): void {
    this.#process.stop()
  }
}
