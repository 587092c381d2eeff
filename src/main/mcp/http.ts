// The endpoint at which coding agents on this machine reach the app: MCP over HTTP, on the loopback interface only.
// A page in a browser can call that interface too, so each request shows first that it comes from an agent with the key.

import { randomUUID } from "node:crypto"
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import { finished } from "node:stream"
import type { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js"
import type { RequestId } from "@modelcontextprotocol/sdk/types.js"
import { LOOPBACK, MCP_PATH, MCP_PORT, mcpUrl } from "../endpoint/address"
import type { KeyHolder } from "../endpoint/session-keys"
import {
  CHALLENGE_HEADER,
  isAuthorized,
  mcpTokenPath,
  PROOF_HEADER,
  proofOfKey,
  SESSION_PROOFS_HEADER,
} from "../endpoint/token"
import { log } from "../log/log"
import { MAX_BODY_BYTES, readJsonBody, TooLarge } from "./body"
import type { McpHost } from "./host"
import { isOutsideAgent, readProfile } from "./profile"

export const SESSION_IDLE_MS = 30 * 60_000
const SWEEP_MS = 60_000
const RPC_SESSION_NOT_FOUND = -32001
const RPC_INTERNAL_ERROR = -32603

interface Session {
  transport: StreamableHTTPServerTransport
  /** Whose key opened it; no other key leads into it. */
  holder?: KeyHolder
  /** Requests and event streams that are open now. */
  open: number
  /** When a request last began or ended. */
  lastSeenMs: number
}

interface McpOptions {
  idleMs: number
  sweepMs: number
}

export class McpHttp {
  readonly #sessions = new Map<string, Session>()
  readonly #allowedHosts = new Set([LOOPBACK, "localhost"].flatMap((host) => [host, `${host}:${MCP_PORT}`]))
  #server: Server | undefined
  #sweeper: NodeJS.Timeout | undefined
  #sawExternal = false

  constructor(
    private readonly host: McpHost,
    private readonly options: Partial<McpOptions> = {},
  ) {}

  get sessionCount(): number {
    return this.#sessions.size
  }

  /** Begins to listen and gives the endpoint's address, or null when the port can't be had. */
  start(): Promise<string | null> {
    // No time limits: one request lasts as long as its tool, and an export may take an hour. Nor does the server hang up
    // between two calls: an agent on a busy machine hears of that too late, and its next call would be lost.
    const limits = { requestTimeout: 0, headersTimeout: 0, keepAliveTimeout: 0 }
    const server = createServer(limits, (request, response) => {
      this.#route(request, response).catch((error) => fail(request, response, error))
    })
    this.#server = server
    return new Promise((resolve) => {
      server.on("error", ({ message }) => {
        log("error", `[mcp] cannot listen on ${LOOPBACK}:${MCP_PORT}: ${message}`)
        resolve(null)
      })
      server.listen(MCP_PORT, LOOPBACK, () => {
        this.#sweeper = setInterval(() => this.sweep(), this.options.sweepMs ?? SWEEP_MS).unref()
        log("info", `[mcp] listening at ${mcpUrl()}`)
        resolve(mcpUrl())
      })
    })
  }

  /** Ends every session and connection; the port is free at once. */
  stop(): void {
    clearInterval(this.#sweeper)
    for (const { transport } of this.#sessions.values()) close(transport)
    this.#server?.close()
    this.#server?.closeAllConnections()
  }

  /** Closes the sessions whose client went away without ending them. */
  sweep(nowMs = Date.now()): void {
    for (const [id, { transport, open, lastSeenMs }] of this.#sessions) {
      const unusedMs = nowMs - lastSeenMs
      if (open > 0 || unusedMs < (this.options.idleMs ?? SESSION_IDLE_MS)) continue
      log("info", `[mcp] session ${id.slice(0, 8)} closed after ${Math.round(unusedMs / 60_000)} min unused`)
      close(transport)
    }
  }

  async #route(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, headers, url = "/" } = request
    const address = URL.canParse(url, mcpUrl()) ? new URL(url, mcpUrl()) : undefined
    if (address?.pathname !== MCP_PATH) return sendText(response, 404, "Not found")
    // Keeps out a web page whose own host name was pointed at this machine.
    if (!this.#allowedHosts.has(headers.host ?? "")) return sendText(response, 403, "Forbidden host")
    // Browsers send an origin, agents don't.
    if (headers.origin !== undefined) return sendText(response, 403, "Requests from web pages are refused")
    const challenge = headers[CHALLENGE_HEADER]
    const { mcpToken, sessionKeys } = this.host
    if (challenge) {
      response.setHeader(PROOF_HEADER, proofOfKey(mcpToken, MCP_PORT, String(challenge)))
      response.setHeader(SESSION_PROOFS_HEADER, sessionKeys.proofs(MCP_PORT, String(challenge)).join())
    }
    const holder = sessionKeys.holder(headers.authorization)
    if (!holder && !isAuthorized(headers.authorization, mcpToken)) return sendText(response, 401, this.#keyNeeded())
    if (method === "POST" && !isJson(headers["content-type"])) {
      return sendText(response, 415, "Send JSON-RPC with Content-Type: application/json")
    }

    const body = method === "POST" ? await readJsonBody(request) : undefined
    const id = headers["mcp-session-id"]
    const session = id ? this.#sessions.get(String(id)) : await this.#openSession(address.searchParams, body, holder)
    if (session?.holder !== holder || !session) {
      return sendRpcError(response, id ? 404 : 400, RPC_SESSION_NOT_FOUND, "Session not found")
    }
    // The client left while its session was built: nobody would learn the session's id.
    if (response.destroyed) return
    track(session, response, body)
    await session.transport.handleRequest(request, response, body)
  }

  /** A new session when the message asks for one. */
  async #openSession(query: URLSearchParams, message: unknown, holder?: KeyHolder): Promise<Session | undefined> {
    if (message === undefined) return
    // The library takes a sixth of a second to load, which is no part of the app's start.
    const [{ isInitializeRequest }, { StreamableHTTPServerTransport }, { buildServer }] = await Promise.all([
      import("@modelcontextprotocol/sdk/types.js"),
      import("@modelcontextprotocol/sdk/server/streamableHttp.js"),
      import("./session"),
    ])
    if (!isInitializeRequest(message)) return

    const profile = readProfile(query, message.params.clientInfo.name, holder)
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      onsessioninitialized: (id) => {
        this.#sessions.set(id, session)
        log("info", `[mcp] session ${id.slice(0, 8)} from ${profile.client}`)
      },
    })
    transport.onclose = () => {
      this.#sessions.delete(`${transport.sessionId}`)
      void this.host.externalRuns.endSession(profile)
      // Nobody hears of it any more.
      this.host.overwrites.take(profile)
    }
    const session = { transport, holder, open: 0, lastSeenMs: Date.now() }
    await (await buildServer(this.host, profile)).connect(transport)
    // Both may have waited for long enough that the key has ended.
    if (holder?.ended.aborted) return
    holder?.ended.addEventListener("abort", () => close(transport))
    if (!this.#sawExternal && isOutsideAgent(profile)) {
      this.#sawExternal = true
      this.host.onExternalAgent()
    }
    return session
  }

  #keyNeeded(): string {
    return (
      `Pelmor needs the header "Authorization: Bearer <key>", with the key from ${mcpTokenPath(this.host.userData)}. ` +
      "Connect agents with `pelmor install`: its stdio bridge (`pelmor mcp`) sends the key for them."
    )
  }
}

/** Notes that the session is in use until the answer is out. A client that leaves before then has cancelled its calls. */
function track(session: Session, response: ServerResponse, body: unknown): void {
  session.open += 1
  session.lastSeenMs = Date.now()
  response.on("close", () => {
    session.open -= 1
    session.lastSeenMs = Date.now()
    if (response.writableFinished) return
    for (const requestId of requestIds(body)) {
      session.transport.onmessage?.({
        jsonrpc: "2.0",
        method: "notifications/cancelled",
        params: { requestId, reason: "The client disconnected" },
      })
    }
  })
}

/** The ids of the calls in a body, which holds one message or a batch. */
function requestIds(body: unknown): RequestId[] {
  const messages = [body].flat() as ({ method?: string; id?: RequestId } | undefined)[]
  return messages.flatMap((message) => (message?.method && message.id !== undefined ? [message.id] : []))
}

const isJson = (contentType = "") => /^application\/json\s*(;|$)/i.test(contentType)

const close = (transport: StreamableHTTPServerTransport) => void transport.close().catch(() => {})

function sendText(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { "content-type": "text/plain" }).end(text)
}

function sendRpcError(response: ServerResponse, status: number, code: number, message: string): void {
  response
    .writeHead(status, { "content-type": "application/json" })
    .end(JSON.stringify({ jsonrpc: "2.0", error: { code, message }, id: null }))
}

function fail(request: IncomingMessage, response: ServerResponse, error: Error): void {
  if (error instanceof TooLarge) {
    refuseUpload(request, response)
  } else {
    log("error", `[mcp] ${error.stack ?? error}`)
    if (!response.headersSent) sendRpcError(response, 500, RPC_INTERNAL_ERROR, error.message)
  }
}

/** Answers at once, but hangs up only when the upload has ended: a client that is cut off may never read why. */
function refuseUpload(request: IncomingMessage, response: ServerResponse): void {
  const text = `Request bodies over ${MAX_BODY_BYTES / 1024 / 1024} MiB are refused`
  response
    .writeHead(413, { "content-type": "text/plain", "content-length": text.length, connection: "close" })
    .write(text)
  finished(request.resume(), () => response.end())
}
