import { randomUUID } from "node:crypto"
import { canceled, Failure } from "../../shared/failure"
import type { Answer, Job, Reply, Request, Tell, Work } from "./work"

// Work that takes the processor for long, or that can take its whole process down, runs in a thread or a child process
// of its own. It starts with its first job, and again with the next one after it has ended.

/** A thread or a process at work. */
export interface Running {
  post(request: Request): void
  kill(): void
  /** Whether it keeps the app from ending by itself, which it does only while someone waits for it. */
  hold(isAwaited: boolean): void
}

/** What a thread or a process tells from its start to its end. */
export interface Listener {
  reply(reply: Reply): void
  ended(how: string): void
}

/** Models stay loaded for so long, for who goes on with them. */
export const MODEL_IDLE_MS = 5 * 60_000

export interface ProcessOptions {
  /** As failures call it: "The transcription engine". */
  name: string
  start(listener: Listener): Running
  /** A job that tells nothing for so long hangs, and its process is ended. */
  silentMs?: number
  /** With nothing to do for so long it is ended, and its memory is the system's again. */
  idleMs?: number
}

export interface CallOptions {
  tell?: Tell
  /** No job can be dropped half way: one that is canceled costs its process. */
  signal?: AbortSignal
}

/** Nobody else ends a process so. */
const OUT_OF_MEMORY = "The system ended it, most likely for want of memory. Close other programs and try again."

/** A process ended before it had answered. */
export class ProcessEnded extends Error {}

interface Pending {
  running: Running
  resolve(answer: unknown): void
  reject(error: Error): void
  tell?: Tell
}

export class WorkProcess<Handlers extends Work> {
  #running: Running | undefined
  #idle: NodeJS.Timeout | undefined
  readonly #pending = new Map<string, Pending>()

  constructor(private readonly options: ProcessOptions) {}

  /** Starts the process before there is a job for it. */
  warm(): void {
    this.#running ??= this.#start()
  }

  async call<Name extends keyof Handlers & string>(
    type: Name,
    job: Job<Handlers, Name>,
    { tell, signal }: CallOptions = {},
  ): Promise<Answer<Handlers, Name>> {
    if (signal?.aborted) throw canceled()
    clearTimeout(this.#idle)
    this.#running ??= this.#start()
    const running = this.#running
    const requestId = randomUUID()
    const { name, silentMs } = this.options
    const abandon = (why: Error) => {
      this.#pending.get(requestId)?.reject(why)
      this.#end(running)
    }
    const hangs = () => abandon(new Error(`${name} reported nothing for ${Math.round(silentMs! / 60_000)} minutes`))
    const limit = silentMs === undefined ? undefined : setTimeout(hangs, silentMs)
    const cancel = () => abandon(canceled())
    signal?.addEventListener("abort", cancel)
    try {
      return (await new Promise((resolve, reject) => {
        const told: Tell = (report) => {
          limit?.refresh()
          tell?.(report)
        }
        this.#pending.set(requestId, { running, resolve, reject, tell: told })
        running.hold(true)
        running.post({ requestId, type, job })
      })) as Answer<Handlers, Name>
    } finally {
      clearTimeout(limit)
      signal?.removeEventListener("abort", cancel)
      this.#pending.delete(requestId)
      this.#rest()
    }
  }

  /** Ends the process; who waits for it hears so. */
  stop(): void {
    clearTimeout(this.#idle)
    if (this.#running) this.#end(this.#running)
  }

  #start(): Running {
    const running = this.options.start({
      reply: (reply) => this.#hear(reply),
      ended: (how) => this.#ended(running, how),
    })
    return running
  }

  #hear(reply: Reply): void {
    const pending = this.#pending.get(reply.requestId)
    if (reply.type === "progress") pending?.tell?.(reply.report)
    else if (reply.type === "result") pending?.resolve(reply.answer)
    else pending?.reject(reply.code ? new Failure(reply.code, reply.message, reply.data) : new Error(reply.message))
  }

  /** One that was replaced may end late: only what was asked of it fails. */
  #ended(running: Running, how: string): void {
    if (this.#running === running) this.#running = undefined
    const why = how === "SIGKILL" ? `. ${OUT_OF_MEMORY}` : ""
    const ended = new ProcessEnded(`${this.options.name} exited (${how})${why}`)
    for (const pending of this.#pending.values()) if (pending.running === running) pending.reject(ended)
  }

  #end(running: Running): void {
    if (this.#running === running) this.#running = undefined
    running.kill()
  }

  #rest(): void {
    if (this.#pending.size > 0) return
    this.#running?.hold(false)
    clearTimeout(this.#idle)
    if (this.options.idleMs !== undefined) this.#idle = setTimeout(() => this.stop(), this.options.idleMs).unref()
  }
}
