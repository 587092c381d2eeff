import pLimit from "p-limit"
import { type CallOptions, Host, MODEL_IDLE_MS } from "../hosts/host"
import { runProcess } from "../hosts/run-process"
import { untilAborted } from "../hosts/until-aborted"
import type { Answer, Job } from "../hosts/work"
import type { ModelWork } from "./process"

/** Long recordings take as long as they need while the host still tells something. */
const SILENT_MS = 15 * 60_000

/** The process in which the app's models run. It does one thing at a time, and ends when there is nothing to do. */
export class ModelHost {
  readonly #turn = pLimit(1)
  readonly #host: Host<ModelWork>

  constructor(script: string) {
    this.#host = new Host<ModelWork>({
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
    const answer = this.#turn(() => this.#host.call(type, job, options))
    return untilAborted(answer, options.signal)
  }

  stop(): void {
    this.#host.stop()
  }
}
