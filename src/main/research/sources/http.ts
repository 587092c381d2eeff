import { setTimeout as wait } from "node:timers/promises"
import pLimit, { type LimitFunction } from "p-limit"
import { Failure } from "../../../shared/failure"
import { timeLimit } from "../../processes/time-limit"
import { untilAborted } from "../../processes/until-aborted"

// Public sites that are asked without an account, and so have to be asked gently: each one question at a time, and none
// while it says that it takes no more. What fails tells the agent where to go on meanwhile.

export interface HttpUses {
  userAgent: string
  fetch?: (url: string, init: RequestInit) => Promise<Response>
  /** How long one answer may take, with its body. */
  timeoutMs?: number
  /** The longest wait for a site that limits requests. */
  maxWaitMs?: number
  sleep?: (ms: number, signal?: AbortSignal) => Promise<void>
  now?: () => number
}

export interface Answer {
  status: number
  text: string
  headers: Headers
}

const TIMEOUT_MS = 20_000
const MAX_WAIT_MS = 30_000
const RETRIES = 2
/** The first wait after a refusal that names none; each next one is twice as long. */
const FIRST_WAIT_MS = 5000

const ACCEPT = "application/json, application/atom+xml;q=0.9, */*;q=0.5"

export class Http {
  readonly #uses: Required<HttpUses>
  readonly #turns = new Map<string, LimitFunction>()
  /** When each site takes requests again. */
  readonly #freeAt = new Map<string, number>()

  constructor(uses: HttpUses) {
    const usual = { timeoutMs: TIMEOUT_MS, maxWaitMs: MAX_WAIT_MS, sleep, now: Date.now }
    this.#uses = { ...usual, fetch: (url, init) => fetch(url, init), ...uses }
  }

  /** Gives the answer whatever its status, but waits where the site limits requests. `site` is its name for people. */
  get(url: string, site: string, signal?: AbortSignal): Promise<Answer> {
    const { host } = new URL(url)
    const turn = this.#turns.get(host) ?? pLimit(1)
    this.#turns.set(host, turn)
    return untilAborted(
      turn(() => this.#getInTurn(url, { host, site, signal })),
      signal,
      researchCanceled,
    )
  }

  async json(url: string, site: string, signal?: AbortSignal): Promise<unknown> {
    const { status, text } = await this.get(url, site, signal)
    if (status < 200 || status > 299) throw httpFailure(site, status)
    try {
      return JSON.parse(text)
    } catch {
      const sent = `${site} sent something that is not JSON.`
      throw new Failure("failed", `${sent} Try another query once, or use another source.`)
    }
  }

  async #getInTurn(url: string, asked: { host: string; site: string; signal?: AbortSignal }): Promise<Answer> {
    const { host, site, signal } = asked
    const { maxWaitMs, sleep, now } = this.#uses
    for (let attempt = 0; ; attempt++) {
      const aheadMs = (this.#freeAt.get(host) ?? 0) - now()
      if (aheadMs > maxWaitMs) {
        const until = `${site} is limiting requests for another ${Math.ceil(aheadMs / 1000)} seconds.`
        const next = `Use another source meanwhile, and come back to ${site} later in the run.`
        throw new Failure("rate-limited", `${until} ${next}`)
      }
      if (aheadMs > 0) await sleep(aheadMs, signal)

      const answer = await this.#send(url, site, signal)
      const { status, headers } = answer
      const askedMs = waitFrom(headers, now())
      const left = headers.get("x-ratelimit-remaining")
      if (left && Number(left) < 1 && askedMs !== undefined) this.#freeAt.set(host, now() + askedMs)
      if (status !== 429) return answer

      const pauseMs = askedMs ?? FIRST_WAIT_MS * 2 ** attempt
      this.#freeAt.set(host, now() + pauseMs)
      if (attempt === RETRIES || pauseMs > maxWaitMs) {
        const seconds = Math.max(1, Math.ceil(pauseMs / 1000))
        const limited = `${site} is limiting requests (HTTP 429) for about ${seconds} seconds.`
        const next = `Use another source meanwhile, and make fewer, broader ${site} calls.`
        throw new Failure("rate-limited", `${limited} ${next}`)
      }
    }
  }

  async #send(url: string, site: string, signal?: AbortSignal): Promise<Answer> {
    if (signal?.aborted) throw researchCanceled()
    const { fetch, userAgent, timeoutMs } = this.#uses
    const limit = timeLimit(timeoutMs)
    try {
      const reply = await fetch(url, {
        headers: { "user-agent": userAgent, accept: ACCEPT },
        // A site that leads to its sign-in page has refused.
        redirect: "manual",
        signal: signal ? AbortSignal.any([signal, limit]) : limit,
      })
      return { status: reply.status, text: await reply.text(), headers: reply.headers }
    } catch (error) {
      if (signal?.aborted) throw researchCanceled()
      if (limit.aborted) {
        const late = `${site} did not answer within ${Math.round(timeoutMs / 1000)} seconds.`
        throw new Failure("timeout", `${late} Try once more later, or use another source.`)
      }
      const why = `Could not reach ${site} (${reasonOf(error)}).`
      throw new Failure("network", `${why} Check the connection; use another source meanwhile.`)
    }
  }
}

export const researchCanceled = () => new Failure("canceled", "The research was canceled.")

export function httpFailure(site: string, status: number): Failure {
  if (status === 401 || status === 403 || (status >= 300 && status < 400)) {
    const refused = `${site} refused the request (HTTP ${status}), as it does for some networks without a sign-in.`
    return new Failure("blocked", `${refused} Use another source for this.`)
  }
  if (status === 404) {
    return new Failure("not-found", `${site} has no such page (HTTP 404). Check the name, or search instead.`)
  }
  if (status >= 500) {
    const trouble = `${site} is having trouble (HTTP ${status}).`
    return new Failure("failed", `${trouble} Try once more later, or use another source.`)
  }
  return new Failure("failed", `${site} answered HTTP ${status}. Use another source for this.`)
}

/** How long a site asks to be left alone, in milliseconds; nothing when it doesn't say. */
function waitFrom(headers: Headers, now: number): number | undefined {
  const after = headers.get("retry-after")
  if (after) {
    const ms = Number.isFinite(Number(after)) ? Number(after) * 1000 : Date.parse(after) - now
    if (Number.isFinite(ms)) return Math.max(0, ms)
  }
  const reset = headers.get("x-ratelimit-reset")
  return reset && Number.isFinite(Number(reset)) ? Math.max(0, Number(reset) * 1000) : undefined
}

async function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  await wait(ms, undefined, { signal }).catch(() => {
    throw researchCanceled()
  })
}

/** The network's own code says more than "fetch failed". */
function reasonOf(error: unknown): string {
  const { code, cause, message } = Object(error) as { code?: unknown; cause?: unknown; message?: string }
  const codes = [code, (Object(cause) as { code?: unknown }).code]
  return String(codes.find((one) => typeof one === "string") ?? message ?? error)
}
