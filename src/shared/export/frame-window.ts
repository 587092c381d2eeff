import { Failure } from "../failure"
import { clamp } from "../numbers"
import type { JobState } from "./job"

// Frames go to the encoder while the next ones are drawn; only a few may be on their way at once.

/** The answer to a frame: whether the encoder took it, or why no more are wanted. */
export type FrameReply = true | { canceled: true } | { error: string }

const FRAMES_IN_FLIGHT_BYTES = 96 * 1024 * 1024

export function framesInFlight(frameBytes: number): number {
  return clamp(Math.floor(FRAMES_IN_FLIGHT_BYTES / Math.max(1, frameBytes)), 2, 4)
}

/** The answer for a job that takes no frames, or for one that is not there. */
export function frameRefusal(job: { state: JobState; error?: string } | undefined): FrameReply {
  if (!job) return { error: "The export job is gone: it ended before every frame was written." }
  return job.state === "failed" ? { error: job.error ?? "The encoder failed." } : { canceled: true }
}

function frameError(reply: Exclude<FrameReply, true>): Error {
  return "canceled" in reply ? new Failure("canceled", "Export canceled") : new Error(reply.error)
}

export class FrameWindow {
  readonly #replies: Promise<FrameReply>[] = []

  constructor(private readonly size: number) {}

  /** Waits while the window is full; throws what the encoder refused a frame for. */
  async push(reply: Promise<FrameReply>): Promise<void> {
    // Heard of in its turn, which may never come.
    reply.catch(() => {})
    this.#replies.push(reply)
    while (this.#replies.length >= this.size) await this.#oldest()
  }

  /** Waits until every frame has arrived. */
  async drain(): Promise<void> {
    while (this.#replies.length > 0) await this.#oldest()
  }

  async #oldest(): Promise<void> {
    const reply = await this.#replies.shift()!
    if (reply !== true) throw frameError(reply)
  }
}
