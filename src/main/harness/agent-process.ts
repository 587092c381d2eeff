import type { ChildProcess } from "node:child_process"
import { once } from "node:events"
import { within } from "../../shared/within"
import { Leash } from "../programs/leash"
import { killTree, killTreeNow, spawnCli } from "../programs/programs"
import type { Cage } from "./cage/cage"
import type { Roots } from "./folder-rule/host-folders"
import { JsonRpcPeer } from "./json-rpc"
import { LineReader } from "./line-reader"

// One running agent program: lines in, lines out, and an end with all that it started.

const STDERR_KEPT = 8192
const STDERR_LINES_SHOWN = 4
const CLOSE_GRACE_MS = 2000
/** What the program said last may still be on its way when it has exited; a stream that stays open is not waited for. */
const DRAIN_MS = 2000

export interface AgentStart {
  bin: string
  args: readonly string[]
  cwd: string
  env: Record<string, string>
  /** Where it lives; without one only its own rules and the app's cards hold it. */
  cage?: Cage
}

export interface AgentEvents {
  line(text: string): void
  /** Comes once, after the last line; without a code when a signal ended the program or it could not start. */
  gone(code?: number): void
}

export class AgentProcess {
  readonly #leash = new Leash()
  readonly #child: ChildProcess
  readonly #cage: Cage | undefined
  /** Done once it has ended and said its last. */
  readonly ended: Promise<void>
  #errors = ""
  #isGone = false

  constructor(start: AgentStart, { line, gone }: AgentEvents) {
    const { bin, args, cwd, env } = start.cage?.start ?? start
    this.#cage = start.cage
    const child = spawnCli(bin, args, { cwd, env: { ...env, ...this.#leash.env }, stdio: "pipe" })
    this.#child = child
    const lines = new LineReader(line)
    child.stdin?.on("error", () => {})
    child.stdout?.setEncoding("utf8").on("data", (text) => lines.feed(text))
    child.stderr?.setEncoding("utf8").on("data", (text) => this.#hearError(text))
    this.ended = new Promise((resolve) => {
      const end = () => {
        if (this.#isGone) return
        this.#isGone = true
        void this.#leash.release()
        void this.#cage?.leave()
        lines.flush()
        gone(child.pid === undefined ? undefined : (child.exitCode ?? undefined))
        resolve()
      }
      child.once("close", end)
      child.once("exit", () => {
        void this.#leash.release()
        setTimeout(end, DRAIN_MS).unref()
      })
      child.on("error", ({ message }) => {
        if (child.pid !== undefined) return
        this.#hearError(`\n${message}`)
        end()
      })
    })
  }

  get isGone(): boolean {
    return this.#isGone
  }

  get isCaged(): boolean {
    return this.#cage !== undefined
  }

  /** False when only a new start opens to it all that it may reach by now. */
  get reachesAll(): boolean {
    return this.#cage?.isWhole !== false
  }

  /** Opens and closes folders in its cage. */
  async follow(roots: Roots): Promise<void> {
    if (!this.#isGone && this.#child.pid) await this.#cage?.follow(this.#child.pid, roots)
  }

  /** The newest of what it said about its troubles. */
  get errors(): string {
    return this.#errors
  }

  /** It knows less than the app asks of it, and says so above a page of help. */
  get isTooOld(): boolean {
    return /^(error: )?(unknown|unexpected|unrecognized) (option|argument)/im.test(this.#errors)
  }

  /** The last lines of that, as a chat shows them. */
  get lastWords(): string {
    return this.#errors.trim().split("\n").slice(-STDERR_LINES_SHOWN).join("\n")
  }

  writeLine(line: string): void {
    if (!this.#isGone) this.#child.stdin?.write(`${line}\n`)
  }

  /** The last that it hears. */
  endInput(text = ""): void {
    this.#child.stdin?.end(text)
  }

  /** Asks it to end, and ends it and all that it started by force after the grace. */
  async stop(graceMs = CLOSE_GRACE_MS): Promise<void> {
    // No signal reaches it in its cage, but the end of its input does.
    if (this.#cage && !this.#isGone && this.#child.exitCode === null) {
      this.endInput()
      await within(graceMs, once(this.#child, "exit"))
    }
    await killTree(this.#child, graceMs)
    await this.#leash.release()
    await this.ended
  }

  /** The same without waiting for it: what the leash holds ends also when the app has. */
  killNow(): void {
    if (process.platform === "win32") killTreeNow(this.#child)
    void this.#leash.release()
  }

  #hearError(text: string): void {
    this.#errors = (this.#errors + text).slice(-STDERR_KEPT)
  }
}

export const tooOld = (label: string) => `This version of ${label} is too old for Pelmor. Update it, then try again.`

/** An agent program that speaks JSON-RPC on its streams. */
export function startRpc(start: AgentStart): { program: AgentProcess; peer: JsonRpcPeer } {
  const peer = new JsonRpcPeer((line) => program.writeLine(line))
  const program = new AgentProcess(start, { line: (line) => peer.handle(line), gone: (code) => peer.end(code) })
  return { program, peer }
}
