import { setTimeout as sleepFor } from "node:timers/promises"
import { reasonOf } from "./errors"

// What a lost connection or a busy service spoils is tried again, after longer and longer waits.

export interface RetryPolicy {
  /** Failures in a row without progress. */
  tries: number
  baseMs: number
  maxMs: number
}

const RETRY: RetryPolicy = { tries: 8, baseMs: 1000, maxMs: 64_000 }

export interface Waits {
  retry?: RetryPolicy
  signal?: AbortSignal
  onRetry?(reason: string, waitMs: number): void
}

export class UploadError extends Error {
  constructor(
    message: string,
    /** The session is gone; the file is another one; trying again changes nothing; or it failed too often in a row. */
    readonly kind: "expired" | "changed" | "refused" | "gave-up",
    readonly status?: number,
    /** The same in a few words. */
    readonly why?: string,
  ) {
    super(message)
  }

  get help(): string | undefined {
    return this.kind === "gave-up" ? "connection" : undefined
  }
}

export class Patience {
  #failures = 0

  constructor(private readonly waits: Waits) {}

  /** Something got through, so what fails next is the first failure. */
  renew(): void {
    this.#failures = 0
  }

  /** Waits for the next try, or fails where another one is in vain. */
  async outlast(error: unknown): Promise<void> {
    const { signal, onRetry, retry = RETRY } = this.waits
    signal?.throwIfAborted()
    if (isFinal(error)) throw error
    const reason = reasonOf(error)
    if (++this.#failures >= retry.tries) {
      throw new UploadError(
        `The upload stopped after ${retry.tries} tries in a row: ${reason}. Retry to carry on from where it stopped.`,
        "gave-up",
        undefined,
        reason,
      )
    }
    const waitMs = Math.min(retry.maxMs, retry.baseMs * 2 ** (this.#failures - 1)) * (0.75 + Math.random() / 2)
    onRetry?.(reason, waitMs)
    await sleepFor(waitMs, undefined, { signal }).catch(() => signal?.throwIfAborted())
  }
}

/** Does something until it is answered. */
export async function insist<T>(waits: Waits, work: () => Promise<T>): Promise<T> {
  const patience = new Patience(waits)
  for (;;) {
    try {
      return await work()
    } catch (error) {
      await patience.outlast(error)
    }
  }
}

/** Whether the same answer would come again: the service refused, or the file on disk can't be read. */
function isFinal(error: unknown): boolean {
  const { fatal, status = 500, syscall } = error as { fatal?: boolean; status?: number; syscall?: string }
  const isRefused = status < 500 && status !== 408 && status !== 429
  return error instanceof UploadError || fatal === true || isRefused || syscall !== undefined
}
