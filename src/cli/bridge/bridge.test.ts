/*
 * Runs an MCP client against a Bridge over an in-memory pair of transports, with a real endpoint
 * on a reserved port behind it. The running app and its key are shared by all tests: one test may
 * leave the app up for the next, and the stub of ensureApp starts it only if it is down. Counts of
 * tool runs, of ensureApp calls and of sessions show whether a call was repeated and whether a
 * connection was reused.
 */
import { once } from "node:events"
import { setTimeout as sleep } from "node:timers/promises"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js"
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { tool } from "../../main/calls/tool"
import { authHeader } from "../../main/endpoint/token"
import { MAX_BODY_BYTES } from "../../main/mcp/body"
import type { McpHttp } from "../../main/mcp/http"
import { reservePort, startEndpoint } from "../test-endpoint"
import { Bridge, LOST_MID_CALL } from "./bridge"

// An agent that is bridged to the real endpoint, as one app stops and another takes its place.

const token = "the-key-of-this-profile-0123456789abcdefghi"
const calls = vi.fn<(name: string) => void>()
const tools = ["quick", "endless"].map((name) =>
  tool({
    name,
    title: name,
    description: name,
    input: {},
    run: async (_args, { signal }) => {
      calls(name)
      if (name === "quick") return name
      // Keeps the call open until it is cancelled or its session goes, so that a test can act in
      // the middle of it.
      await once(signal, "abort")
      calls("cancelled")
      return null
    },
  }),
)

let running: McpHttp | undefined
/**
 * Read both when the app starts and when the bridge asks for headers, so a changed key reaches
 * each only at its next start or connection.
 */
let key = token
const startApp = () => startEndpoint(key, tools)

const ensureApp = vi.fn(async () => {
  running ??= await startApp()
})
const headers = vi.fn(() => authHeader(key))

function stopApp() {
  running?.stop()
  running = undefined
}

beforeAll(reservePort)
afterAll(stopApp)
beforeEach(() => {
  vi.clearAllMocks()
})

async function connect() {
  const [agentSide, stdio] = InMemoryTransport.createLinkedPair()
  const bridge = new Bridge({
    stdio,
    url: `http://127.0.0.1:${process.env.PELMOR_MCP_PORT}/mcp?client=test`,
    headers,
    ensureApp,
    log() {},
    retryDelayMs: 10,
  })
  await bridge.start()
  // Connecting sends the introduction through the bridge and awaits the answer, so the bridge has
  // to be started by then.
  const client = new Client({ name: "agent", version: "1" })
  await client.connect(agentSide)
  const call = (name: string, args = {}) => client.callTool({ name, arguments: args })
  return { bridge, client, call }
}

/**
 * The tool's result arrives as JSON text, hence the inner quotes.
 */
const quick = { content: [{ type: "text", text: '"quick"' }] }

test("an agent goes on while the app stops and starts anew", async () => {
  const { bridge, client, call } = await connect()
  expect((await client.listTools()).tools).toHaveLength(2)
  expect(await call("quick")).toMatchObject(quick)

  // The expectation is attached before the app stops, so the rejection is handled whenever it
  // comes.
  const lost = expect(call("endless")).rejects.toThrow(LOST_MID_CALL)
  await vi.waitFor(() => expect(calls).toHaveBeenCalledWith("endless"))
  stopApp()
  await lost
  // The lost call ran once: the bridge reported it and did not send it again.
  expect(calls.mock.calls.filter(([name]) => name === "endless")).toHaveLength(1)

  const both = await Promise.all([call("quick"), call("quick")])
  expect(both).toMatchObject([quick, quick])
  // Once for the first connection and once for the two simultaneous calls, which share a single
  // new session.
  expect(ensureApp).toHaveBeenCalledTimes(2)
  expect(running!.sessionCount).toBe(1)
  await bridge.shutdown()
  expect(running!.sessionCount).toBe(0)
})

test("a call that the app failed on is not repeated, and the next one works", async () => {
  const { bridge, call } = await connect()
  const { handleRequest } = StreamableHTTPServerTransport.prototype
  let isBroken = true
  vi.spyOn(StreamableHTTPServerTransport.prototype, "handleRequest").mockImplementation(function (
    this: StreamableHTTPServerTransport,
    ...request
  ) {
    // Only the first tool call fails; the introduction and later calls go to the real handler.
    if (!isBroken || !JSON.stringify(request[2])?.includes("tools/call")) return handleRequest.apply(this, request)
    isBroken = false
    throw new Error("out of memory")
  })
  await expect(call("quick")).rejects.toThrow(LOST_MID_CALL)
  // The tool never ran, but the bridge can't tell that from a server error, so it still reports
  // the call as lost.
  expect(calls).not.toHaveBeenCalled()
  expect(await Promise.all([call("quick"), call("quick")])).toMatchObject([quick, quick])
  await bridge.shutdown()
})

test("a call that the endpoint refuses brings the endpoint's reason", async () => {
  const { bridge, call } = await connect()
  // The text alone fills the limit, so the JSON around it takes the body over.
  const tooLarge = { text: "x".repeat(MAX_BODY_BYTES) }
  await expect(call("quick", tooLarge)).rejects.toThrow("Request bodies over 16 MiB are refused")
  expect(await call("quick")).toMatchObject(quick)
  // A refusal keeps the session, so the next call needs no new connection.
  expect(ensureApp).toHaveBeenCalledTimes(1)
  await bridge.shutdown()
})

test("a call that met another key is repeated with the new one", async () => {
  const { bridge, call } = await connect()
  stopApp()
  const old = key
  key = `${token}-new`
  running = await startApp()
  // The first reconnection still gets the old key and is turned away; the try after it asks again
  // and gets the new one.
  headers.mockReturnValueOnce(authHeader(old))
  expect(await call("quick")).toMatchObject(quick)
  expect(calls).toHaveBeenCalledTimes(1)
  await bridge.shutdown()
})

test("a cancelled call gets no answer, even when the app goes", async () => {
  const { bridge, client, call } = await connect()
  const abort = new AbortController()
  const cancelled = expect(client.callTool({ name: "endless" }, undefined, { signal: abort.signal })).rejects.toThrow()
  await vi.waitFor(() => expect(calls).toHaveBeenCalledWith("endless"))
  abort.abort()
  await cancelled
  await vi.waitFor(() => expect(calls).toHaveBeenCalledWith("cancelled"))
  // The client reports an answer to a call it no longer knows as an error, so this would reveal a
  // late one.
  client.onerror = vi.fn()
  stopApp()
  // Longer than SETTLE_MS, after which the bridge would answer a call whose stream had ended.
  await sleep(200)
  expect(client.onerror).not.toHaveBeenCalled()
  expect(await call("quick")).toMatchObject(quick)
  await bridge.shutdown()
})

test("the agent is told why the app can't be reached, after some tries", async () => {
  const { bridge, call } = await connect()
  await call("quick")
  stopApp()
  ensureApp.mockClear().mockRejectedValue(new Error("Pelmor did not start within 60 s"))
  await expect(call("quick")).rejects.toThrow("Pelmor is unavailable: Pelmor did not start within 60 s")
  // The first attempt uses the session that was open; each of the three retries asks for the app
  // anew.
  expect(ensureApp).toHaveBeenCalledTimes(3)
  await bridge.shutdown()
})
