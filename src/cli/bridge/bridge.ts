// Passes MCP messages between an agent, on the command's input and output, and the app. The app may quit, crash or be
// started anew: the agent goes on in the same session, and hears at once of a call that was lost.

import { setTimeout as sleep } from "node:timers/promises"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import type { FetchLike, Transport } from "@modelcontextprotocol/sdk/shared/transport.js"
import type { JSONRPCMessage, JSONRPCRequest, RequestId } from "@modelcontextprotocol/sdk/types.js"
import { within } from "../../shared/within"
import { exchange } from "../exchange"

const RPC_INTERNAL_ERROR = -32603
const RETRIES = 3
const RETRY_DELAY_MS = 500
/** For the parser to deliver what came before a stream ended. */
export const SETTLE_MS = 50
const REPLAY_WITHIN_MS = 5000
const TERMINATE_WITHIN_MS = 1500

export const LOST_MID_CALL =
  "Pelmor stopped before this call finished (it quit, crashed, or the system stopped it, for example when memory ran " +
  "out during an export), so what the call did may be incomplete. Pelmor restarts on the next call: call logs to see " +
  "why it stopped (an export cut off is listed as failed by export_jobs), check the call's effect, and tell the user " +
  "before retrying a long export."

export interface BridgeOptions {
  /** The agent's side. */
  stdio: Transport
  /** The endpoint, with its query. */
  url: string
  /** Asked at each connection: an app that has just started may have made the key. */
  headers(): Record<string, string>
  /** Resolves once the app answers. */
  ensureApp(): Promise<void>
  log(line: string): void
  retryDelayMs?: number
}

export class Bridge {
  readonly #options: BridgeOptions
  /** The session with the app, open or being opened; every message waits for the same one. */
  #session: Promise<StreamableHTTPClientTransport> | undefined
  /** How the agent introduced itself, for the sessions after the first. */
  #initialize: JSONRPCRequest | undefined
  #initialized: JSONRPCMessage | undefined
  readonly #unanswered = new Set<RequestId>()

  constructor(options: BridgeOptions) {
    this.#options = options
  }

  async start(): Promise<void> {
    const { stdio } = this.#options
    stdio.onmessage = (message) => this.#fromAgent(message)
    await stdio.start()
  }

  /** Ends the session, so that the app does not hold on to it. */
  async shutdown(): Promise<void> {
    const session = this.#session
    const end = async () => {
      const http = await session
      await http?.terminateSession()
      await http?.close()
    }
    await within(
      TERMINATE_WITHIN_MS,
      end().catch(() => {}),
    )
  }

  #fromAgent(message: JSONRPCMessage): void {
    if (isRequest(message)) {
      this.#unanswered.add(message.id)
      if (message.method === "initialize") this.#initialize = message
    } else if ("method" in message) {
      if (message.method === "notifications/initialized") this.#initialized = message
      // The agent expects no answer any more.
      if (message.method === "notifications/cancelled") this.#unanswered.delete(message.params?.requestId as RequestId)
    }
    void this.#send(message)
  }

  async #send(message: JSONRPCMessage, attempt = 0): Promise<void> {
    this.#session ??= this.#connect(message === this.#initialize ? undefined : this.#initialize)
    const session = this.#session
    let isSent = false
    try {
      const http = await session
      isSent = true
      await http.send(message)
    } catch (error) {
      const { message: why, code } = error as Error & { code?: unknown }
      if (error instanceof Refusal) return this.#fail(message, why)
      if (this.#session === session) this.#session = undefined
      // Sent again, the tool could run twice.
      if (isSent && isToolCall(message) && !NEVER_RAN.has(code)) return this.#fail(message, LOST_MID_CALL)
      if (attempt === RETRIES) return this.#fail(message, `Pelmor is unavailable: ${why}`)
      this.#options.log(`[pelmor] lost the app (${why}); reconnecting`)
      await sleep((this.#options.retryDelayMs ?? RETRY_DELAY_MS) * (attempt + 1))
      await this.#send(message, attempt + 1)
    }
  }

  /** Opens a session, in which the agent has already introduced itself if it did so before. */
  async #connect(initialize: JSONRPCRequest | undefined): Promise<StreamableHTTPClientTransport> {
    const { url, headers, ensureApp, log, stdio } = this.#options
    await ensureApp()
    const http = new StreamableHTTPClientTransport(new URL(url), {
      requestInit: { headers: headers() },
      fetch: this.#fetch,
    })
    const replay = initialize && { ...initialize, id: `reinit-${Date.now()}` }
    const isReplayed = new Promise<void>((resolve) => {
      http.onmessage = (message) => {
        if (isAnswer(message)) {
          if (message.id === replay?.id) return resolve()
          this.#unanswered.delete(message.id!)
        }
        stdio.send(message).catch(() => {})
      }
    })
    http.onerror = ({ message }) => log(`[pelmor] http: ${message}`)
    await http.start()
    if (replay) {
      await http.send(replay)
      await within(REPLAY_WITHIN_MS, isReplayed)
      if (this.#initialized) await http.send(this.#initialized)
    }
    return http
  }

  /** Notices a call whose stream of answers ended without one. */
  readonly #fetch: FetchLike = async (url, init) => {
    const { response, ended } = await exchange(url, init)
    if (init?.method === "POST") {
      if (isRefusal(response)) throw new Refusal(await response.text())
      if (response.headers.get("content-type")?.startsWith("text/event-stream")) {
        void ended.then(() => sleep(SETTLE_MS)).then(() => this.#fail(JSON.parse(String(init.body)), LOST_MID_CALL))
      }
    }
    return response
  }

  /** Answers a request in the app's place, unless it has its answer. */
  #fail(message: JSONRPCMessage, why: string): void {
    if (!isRequest(message) || !this.#unanswered.delete(message.id)) return
    const error = { code: RPC_INTERNAL_ERROR, message: why }
    this.#options.stdio.send({ jsonrpc: "2.0", id: message.id, error }).catch(() => {})
  }
}

/** The endpoint's own words on a message that it will never take. */
class Refusal extends Error {}

/** No such session, or another key than the app's now: a new connection mends both. */
const RECONNECT = [401, 404]

const isRefusal = ({ status }: Response) => status >= 400 && status < 500 && !RECONNECT.includes(status)

const NEVER_RAN = new Set<unknown>([...RECONNECT, "ECONNREFUSED"])

const isRequest = (message: JSONRPCMessage): message is JSONRPCRequest => "method" in message && "id" in message

const isAnswer = (message: JSONRPCMessage) => "result" in message || "error" in message

const isToolCall = (message: JSONRPCMessage) => "method" in message && message.method === "tools/call"
