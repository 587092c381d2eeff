import { randomUUID } from "node:crypto"
import pLimit from "p-limit"
import { Failure, type FailureCode, failureData } from "../../shared/failure"
import type { Caller, Calls, Page } from "../../shell/shell"
import { untilAborted } from "../processes/until-aborted"
import { type HeldLimits, HeldPages } from "./held-pages"

const POOLED_AT_ONCE = 3

export interface CallOptions {
  signal?: AbortSignal
  /** How long the page may take; without it, as long as it needs. */
  timeoutMs?: number
  /** Heavy work: only a few such calls run at once, the others wait in the order in which they came. */
  pooled?: boolean
  /** How long the page is kept at least for further calls, where it isn't the usual time. */
  staysMs?: number
}

/** Gives a page that is ready for calls, and keeps it while it is used. */
type Use = <Answer>(use: (page: Page) => Promise<Answer>, staysMs?: number) => Promise<Answer>

type Reply = (caller: Caller, ok: boolean, value: unknown) => void

/** Calls a page's methods by name. Whatever becomes of the page, every call ends and gives its place back. */
export class RendererCalls {
  readonly #replies = new Map<string, Reply>()
  readonly #pool = pLimit(POOLED_AT_ONCE)
  readonly #held: HeldPages

  constructor(
    calls: Calls,
    private readonly during: Use,
    limits?: HeldLimits,
  ) {
    this.#held = new HeldPages((page, timeoutMs) => this.#send(page, "ping", undefined, { timeoutMs }), limits)
    calls.handle("rpc:reply", (caller: Caller, id: string, ok: boolean, value: unknown) =>
      this.#replies.get(id)?.(caller, ok, value),
    )
  }

  call<T>(method: string, argument?: unknown, options: CallOptions = {}): Promise<T> {
    const { signal, pooled, staysMs } = options
    const ask = async () => {
      signal?.throwIfAborted()
      return this.during((page) => {
        signal?.throwIfAborted()
        return this.#held.during(page, this.#send(page, method, argument, options) as Promise<T>)
      }, staysMs)
    }
    return untilAborted(pooled ? this.#pool(ask) : ask(), signal, canceled)
  }

  #send(page: Page, method: string, argument: unknown, { signal, timeoutMs }: CallOptions): Promise<unknown> {
    if (page.isGone) throw unavailable("The app's renderer is not available")
    const id = randomUUID()
    const ended: (() => void)[] = [() => this.#replies.delete(id)]
    return new Promise((resolve, reject) => {
      const lose = (message: string) => reject(unavailable(message))
      const giveUp = (failure: Failure) => {
        if (!page.isGone) page.send("rpc:cancel", id)
        reject(failure)
      }
      ended.push(
        page.on("crashed", ({ reason }) => {
          const why = this.#held.has(page) ? "was held up by something that it drew, and ended" : `crashed (${reason})`
          lose(`The app's renderer ${why} before replying`)
        }),
        page.on("navigating", () => lose("The app reloaded before replying")),
        page.on("closed", () => lose("The app window closed before replying")),
        onAbort(signal, () => giveUp(canceled())),
      )
      if (timeoutMs !== undefined) {
        const timer = setTimeout(() => giveUp(unavailable(`${method} timed out`)), timeoutMs)
        ended.push(() => clearTimeout(timer))
      }
      this.#replies.set(id, (caller, ok, value) => {
        if (caller.page !== page || !caller.isMainFrame) return
        if (ok) resolve(value)
        else reject(methodFailure(value))
      })
      page.send("rpc:call", id, method, argument)
    }).finally(() => {
      for (const end of ended) end()
    })
  }
}

/** Runs at once if the signal is already aborted; gives the operation that stops waiting for it. */
function onAbort(signal: AbortSignal | undefined, run: () => void): () => void {
  if (signal?.aborted) run()
  else signal?.addEventListener("abort", run)
  return () => signal?.removeEventListener("abort", run)
}

function unavailable(message: string): Failure {
  return new Failure("unavailable", message, { advice: "Call again; if that fails too, logs tells why." })
}

function canceled(): Failure {
  return new Failure("canceled", "The call was canceled.")
}

function methodFailure(value: unknown): Failure {
  const { message = String(value), code = "failed" } = (value ?? {}) as { message?: string; code?: FailureCode }
  return new Failure(code, message, failureData(value))
}
