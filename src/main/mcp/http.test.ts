/*
 * Runs the real MCP endpoint on a free local port, against a host made of mocks and a few small
 * tools, and talks to it over HTTP. Most tests go through the SDK's client, which connect opens
 * and the hook after each test closes again; send makes bare requests where headers or bodies must
 * be odd. Keys decide who is calling: the profile's token stands for an agent from outside, and
 * keys from SessionKeys for the app's own chats and reviewers. All tests share one endpoint, and
 * the last one stops it, so their order matters.
 */
import { once } from "node:events"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { request } from "node:http"
import { type AddressInfo, createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { setTimeout as sleep } from "node:timers/promises"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest"
import { z } from "zod"
import { type ToolContext, tool } from "../calls/tool"
import { type Insider, SessionKeys } from "../endpoint/session-keys"
import { authHeader, mcpTokenPath } from "../endpoint/token"
import { readLogs } from "../log/log"
import type { McpHost } from "./host"

/**
 * Port 0 lets the system pick a free port. The probe only learns its number and gives it up again
 * for the endpoint.
 */
const probe = createServer().listen(0, "127.0.0.1")
await once(probe, "listening")
const { port } = probe.address() as AddressInfo
probe.close()
// Must be set before ./http loads. A static import would be evaluated before this line, hence the
// dynamic one below.
process.env.PELMOR_MCP_PORT = String(port)
const { McpHttp, SESSION_IDLE_MS } = await import("./http")

const token = "the-key-of-this-profile-0123456789abcdefghi"
const docsDir = mkdtempSync(join(tmpdir(), "pelmor-docs-"))
const url = `http://127.0.0.1:${port}/mcp`
const app = {
  version: "1.2.3",
  userData: "/profile",
  mcpToken: token,
  sessionKeys: new SessionKeys(),
  docsDir,
  agentActivity: vi.fn<(delta: number) => void>(),
  onExternalAgent: vi.fn<() => void>(),
  projects: {
    // Knows p1 alone; the throw for other ids lets a test name a project that isn't there.
    get: (id: string) => {
      if (id !== "p1") throw new Error("unknown")
      return { id }
    },
    watch: vi.fn<(project: string) => void>(),
  },
  externalRuns: { begin: vi.fn(async () => {}), finish: vi.fn(), endSession: vi.fn(async () => {}) },
  overwrites: { take: vi.fn((_writer: unknown): string[] => []) },
}
const host = {
  ...app,
  // Read at the time of the call, as the list is only defined further down.
  tools: async () => tools,
  skillInstructions: async () => "Skills are here.",
  chatOutside: async () => [],
  chatHolder: async () => ({ isItsOwn: () => false, may: () => true }),
  chatPath: (_chat: string, path: string) => path,
  chatWorkspace: (chat: string) => ({ id: `the workspace of ${chat}` }),
  chatTools: async (chat: string) => (chat === "research" ? [submit] : []),
} as unknown as McpHost

/** The context of the call of `wait` that runs now. */
let waiting: ToolContext | undefined

/**
 * Its checksItself lets arguments through that break its own input schema; run gives them back so
 * that a test can see them as they came.
 */
const submit = tool({
  name: "submit",
  title: "Submit",
  description: "Looks through what it gets by itself",
  input: { title: z.string().max(9), format: z.enum(["short", "long"]).optional() },
  checksItself: true,
  run: async (given, { workspace }) => ({ given, workspace }),
})

/**
 * The names matter, because restricted sessions choose by name: capture is the only one of these
 * in PASS_TOOLS, and none is in REVIEW_TOOLS.
 */
const tools = [
  tool({
    name: "projects",
    title: "List projects",
    description: "Gives back the name",
    input: { name: z.string() },
    readOnly: true,
    run: async ({ name }) => ({ name }),
  }),
  tool({
    name: "open",
    title: "Open",
    description: "Gives the project that it was told, and says how far it is",
    input: { projectId: z.string().optional(), opens: z.string().optional() },
    run: async ({ opens }, { progress }) => {
      progress(0.5, "half way")
      return { id: opens }
    },
  }),
  tool({
    name: "wait",
    title: "Wait",
    description: "Ends when it is cancelled",
    input: {},
    // The context is handed out before the wait begins, so once a test sees it, the call is known
    // to be running.
    run: async (_args, context) => {
      waiting = context
      await once(context.signal, "abort")
      return null
    },
  }),
  tool({
    name: "capture",
    title: "Capture",
    description: "Always fails",
    input: { times: z.array(z.number()).optional(), output: z.string().optional() },
    // The message is wrapped as Electron wraps errors from a remote method; agents should get only
    // its last part.
    run: async () => {
      throw new Error("Error invoking remote method 'x:y': Error: the real reason")
    },
  }),
]

const mcp = new McpHttp(host)
const leaving: (() => Promise<void>)[] = []

beforeAll(async () => expect(await mcp.start()).toBe(url))
// Tests count sessions from zero, so each one's connections end here. Clearing the mocks forgets
// their calls but keeps their implementations.
afterEach(async () => {
  for (const leave of leaving.splice(0)) await leave()
  waiting = undefined
  vi.clearAllMocks()
})
afterAll(() => {
  mcp.stop()
  rmSync(docsDir, { recursive: true })
})

async function connect({ query = "", key = token } = {}) {
  const client = new Client({ name: "test-agent", version: "1" })
  const transport = new StreamableHTTPClientTransport(new URL(url + query), {
    requestInit: { headers: authHeader(key) },
  })
  await client.connect(transport)
  // Closing the client alone leaves the session at the endpoint, so it is terminated first. That
  // may fail when a test has already ended the session, its key or the endpoint, which is no fault
  // here.
  leaving.push(async () => {
    await transport.terminateSession().catch(() => {})
    await client.close()
  })
  return { client, transport, sessionId: transport.sessionId }
}

/**
 * The key is never ended here; a test that needs its end opens one itself.
 */
const connectAs = (insider: Insider) => connect({ key: app.sessionKeys.open(insider).token })

const agentHeaders = {
  ...authHeader(token),
  "content-type": "application/json",
  accept: "application/json, text/event-stream",
}

interface Sent {
  method?: string
  path?: string
  headers?: Record<string, string | undefined>
  body?: string
}

/** A request with everything that the endpoint asks for, but for what is given; a header left undefined is not sent. */
async function send({ method = "POST", path = "/mcp", headers = {}, body = "" }: Sent) {
  // Later names win only when spelt alike, as object keys are case-sensitive: an override must use
  // the spelling of agentHeaders.
  const all = { ...agentHeaders, ...headers }
  // A bare request leaves Host, Origin and Content-Length to the test, which the SDK's client
  // would set by itself.
  const sent = request({
    host: "127.0.0.1",
    port,
    method,
    path,
    headers: Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined)),
  })
  sent.end(body)
  const [response] = await once(sent, "response")
  return { status: response.statusCode, type: response.headers["content-type"], text: await text(response) }
}

const listTools = JSON.stringify({ jsonrpc: "2.0", id: 1, method: "tools/list" })

test("an agent connects, sees the tools and calls one", async () => {
  // Written before connecting, because the instructions come with the answer to the first request.
  writeFileSync(join(docsDir, "INSTRUCTIONS.md"), "How to edit.")
  const { client } = await connect()
  expect(client.getServerVersion()).toMatchObject({ name: "pelmor", version: "1.2.3" })
  expect(client.getInstructions()).toMatch(/^How to edit\.\n\n.* is at .*pelmor-docs-.*Skills are here\.$/)
  const listed = await client.listTools()
  expect(listed.tools.map(({ name, annotations }) => [name, annotations?.readOnlyHint])).toEqual([
    ["projects", true],
    ["open", false],
    ["wait", false],
    ["capture", false],
  ])
  expect(await client.callTool({ name: "projects", arguments: { name: "a" } })).toEqual({
    content: [{ type: "text", text: '{"name":"a"}' }],
    structuredContent: { name: "a" },
  })
  expect(app.agentActivity.mock.calls).toEqual([[1], [-1]])

  // The first agent is announced once for the whole endpoint, not once for each session. This has
  // to be the first test that connects with the profile's token, since a call made earlier would
  // already be cleared from the mock.
  await connect()
  expect(app.onExternalAgent).toHaveBeenCalledOnce()
})

test("a failed call brings the reason, and the session goes on", async () => {
  const { client } = await connect()
  expect(await client.callTool({ name: "capture" })).toEqual({
    content: [{ type: "text", text: "the real reason" }],
    isError: true,
  })
  // One up and one down also after a failure, or the count of running calls would never return to
  // zero.
  expect(app.agentActivity.mock.calls).toEqual([[1], [-1]])
  // Arguments that don't fit the schema come back as a failed result too, not as a protocol error.
  expect(await client.callTool({ name: "projects", arguments: {} })).toMatchObject({ isError: true })
  expect(await client.callTool({ name: "projects", arguments: { name: "a" } })).not.toHaveProperty("isError")
})

test("the calls of an agent on a project are one run of work, which ends with its session at the latest", async () => {
  const { client, transport } = await connect()
  const { begin, finish, endSession } = app.externalRuns
  await client.callTool({ name: "open", arguments: { projectId: "p1" } })
  expect(app.projects.watch).toHaveBeenCalledWith("p1")
  // No project stands in the arguments here; it is known only from the id in the result. Such a
  // run is begun with a fourth argument, true.
  await client.callTool({ name: "open", arguments: { opens: "p1" } })
  // get throws for this id, so the call leaves no trace in begin or finish.
  await client.callTool({ name: "open", arguments: { projectId: "gone" } })
  // The key is made by the endpoint, so it is taken from the first call and then expected in all
  // others.
  const [[, key] = []] = begin.mock.calls as unknown[][]
  expect(begin.mock.calls).toEqual([
    ["p1", key, "test-agent"],
    ["p1", key, "test-agent", true],
  ])
  expect(finish.mock.calls).toEqual([
    ["p1", key],
    ["p1", key],
  ])
  await transport.terminateSession()
  expect(endSession).toHaveBeenCalledWith(key)
  expect(app.overwrites.take).toHaveBeenLastCalledWith(key)

  // A chat's own calls make the project watched as well, but begin no outside run.
  vi.clearAllMocks()
  const { client: chat } = await connectAs({ chatId: "c1" })
  await chat.callTool({ name: "open", arguments: { projectId: "p1" } })
  expect(app.projects.watch).toHaveBeenCalledWith("p1")
  expect(begin).not.toHaveBeenCalled()
})

test("an agent hears how far a call is", async () => {
  const { client } = await connect()
  const heard: unknown[] = []
  await client.callTool({ name: "open" }, undefined, { onprogress: (progress) => heard.push(progress) })
  expect(heard).toEqual([{ progress: 0.5, total: 1, message: "half way" }])
})

test("a call that takes long says now and then that it is still there", async () => {
  const { client } = await connect()
  // Only the interval functions are faked, and before the call starts its timer; the network and
  // sleep go on in real time.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] })
  const heard = vi.fn()
  const abort = new AbortController()
  const call = client.callTool({ name: "wait" }, undefined, { onprogress: heard, signal: abort.signal })
  // Polls with a real sleep, because vitest's waiting helpers would move the fake clock on with
  // each try.
  while (!waiting) await sleep(10)
  // Two messages in 120 seconds mean an interval of more than 40 and at most 60 seconds.
  vi.advanceTimersByTime(120_000)
  vi.useRealTimers()
  await vi.waitUntil(() => heard.mock.calls.length === 2)
  abort.abort()
  await expect(call).rejects.toThrow()
})

test("a call ends when the agent cancels it", async () => {
  const { client } = await connect()
  const abort = new AbortController()
  const call = client.callTool({ name: "wait" }, undefined, { signal: abort.signal })
  await vi.waitUntil(() => waiting)
  abort.abort()
  await expect(call).rejects.toThrow()
  // The client gives up at once, while the cancellation still has to reach the endpoint, so the
  // signal follows a little later.
  await vi.waitUntil(() => waiting?.signal.aborted)
})

test("a call ends when its connection does, and the session goes on", async () => {
  const { client, sessionId } = await connect()
  const headers = { ...agentHeaders, "mcp-session-id": sessionId }
  // Destroying the request raises an error on it, which without a listener would fail the run.
  const killed = request(url, { method: "POST", headers }).on("error", () => {})
  killed.end(JSON.stringify({ jsonrpc: "2.0", id: "k", method: "tools/call", params: { name: "wait" } }))
  await vi.waitUntil(() => waiting)
  killed.destroy()
  await vi.waitUntil(() => waiting?.signal.aborted)
  // The same session answers after its connection was cut, so only the call has ended.
  expect((await client.listTools()).tools).toHaveLength(4)
})

test("reviewers get no more than their task needs", async () => {
  const { client: memoryReview } = await connectAs({ chatId: "c1", review: true })
  expect(await memoryReview.callTool({ name: "projects", arguments: { name: "a" } })).toMatchObject({
    content: [
      {
        text: "projects is not available here. Use memory, skill or chat_search, the only tools this session has.",
      },
    ],
    isError: true,
  })
  // Calls of the app's own sessions are not counted as activity of outside agents.
  expect(app.agentActivity).not.toHaveBeenCalled()

  const { client: reviewer } = await connectAs({ reviewPass: true })
  const { tools } = await reviewer.listTools()
  expect(tools.map(({ name }) => name)).toEqual(["capture"])
  // The tool itself isn't marked read-only, as the first test shows; for this session it is
  // offered as such, and without its output field.
  expect(tools[0]).toMatchObject({ annotations: { readOnlyHint: true } })
  expect(Object.keys(tools[0]?.inputSchema.properties ?? {})).toEqual(["times"])
  expect(reviewer.getInstructions()).toContain("lets you review")
})

test("a chat's agent hears with its next answer what it wrote over, and a reviewer doesn't", async () => {
  const { take } = app.overwrites
  // The reviewer has the same chatId, so it is its role and not the writer's id that keeps the
  // note from it.
  take.mockImplementation((writer) => (writer === "c1" ? ["Put them back."] : []))
  const { client: reviewer } = await connectAs({ chatId: "c1", review: true })
  expect(JSON.stringify(await reviewer.callTool({ name: "projects" }))).not.toContain("Put them back.")
  const { client } = await connectAs({ chatId: "c1" })
  const { content } = await client.callTool({ name: "projects", arguments: { name: "a" } })
  expect(content).toContainEqual({ type: "text", text: "Put them back." })
  // Put back by hand, since clearing mocks would leave this implementation to the tests that
  // follow.
  take.mockImplementation(() => [])
})

test("who calls is known by the key: an agent from outside can't pass for a chat, and a chat's key ends with it", async () => {
  // The query claims to be a research chat and a reviewer. The full list without submit, and the
  // counted call, show that it has no effect.
  const { client: outside, sessionId } = await connect({ query: "?client=chat&chat=research&pass=1" })
  expect((await outside.listTools()).tools.map(({ name }) => name)).toEqual(tools.map(({ name }) => name))
  await outside.callTool({ name: "projects", arguments: { name: "a" } })
  expect(app.agentActivity).toHaveBeenCalledWith(1)

  const key = app.sessionKeys.open({ chatId: "c1" })
  const headers = { ...authHeader(key.token), "mcp-session-id": sessionId }
  // With another holder's key a session that does exist looks like an unknown one.
  expect(await send({ body: listTools, headers })).toMatchObject({ status: 404 })
  const { client: chat } = await connect({ key: key.token })
  const call = chat.callTool({ name: "wait" }).catch(() => {})
  await vi.waitUntil(() => waiting)
  expect(waiting).toMatchObject({ chatId: "c1", workspace: { id: "the workspace of c1" } })
  // Ending the key aborts the running call and removes the chat's session; the one that remains is
  // the outside agent's.
  key.end()
  await vi.waitUntil(() => waiting?.signal.aborted)
  expect(mcp.sessionCount).toBe(1)
  // The same request that got 404 now gets 401, so the key is checked before the session.
  expect(await send({ body: listTools, headers })).toMatchObject({ status: 401 })
  await chat.close()
  await call
})

test("one kind of chat has tools of its own, which may look at odd arguments themselves", async () => {
  const names = async (insider: Insider) =>
    (await (await connectAs(insider)).client.listTools()).tools.map(({ name }) => name)
  expect(await names({ chatId: "c1" })).toEqual(tools.map(({ name }) => name))
  // The role of a reviewer goes before the kind of chat: submit is not added even for a research
  // chat.
  expect(await names({ chatId: "research", reviewPass: true })).toEqual(["capture"])
  expect(await names({ chatId: "research", review: true })).not.toContain("submit")
  const { client } = await connectAs({ chatId: "research" })
  const { inputSchema } = (await client.listTools()).tools.at(-1)!
  // The limits stand in words, with no required list, maxLength or enum, so a client has no formal
  // rule by which to hold odd arguments back.
  expect(inputSchema).toEqual({
    type: "object",
    description: "Needs title.",
    properties: {
      title: { type: "string", description: "At most 9 characters." },
      format: { type: "string", description: "One of short, long." },
    },
  })
  // A misspelt field and no title: run gets both faults unchanged, where an ordinary tool would
  // have failed before running.
  const odd = { titel: "Typo" }
  expect(await client.callTool({ name: "submit", arguments: odd })).toMatchObject({
    structuredContent: { given: odd, workspace: { id: "the workspace of research" } },
  })
})

const notFound = '{"jsonrpc":"2.0","error":{"code":-32001,"message":"Session not found"},"id":null}'
const page = "Requests from web pages are refused"
const notJson = "Send JSON-RPC with Content-Type: application/json"

// The rows also fix the order of the checks. A page with Origin "null" and text/plain gets 403 and
// not 415, so the origin is looked at before the type. A type with a character set gets as far as
// the session check, which shows that it is accepted, in any case of letters; localhost passes as
// a host in the same way. A missing session id gives 400, an unknown one 404.
test.each<[string, Sent, number, string]>([
  ["another path", { path: "/other" }, 404, "Not found"],
  ["a target that is no address", { path: "//" }, 404, "Not found"],
  ["a foreign host", { headers: { host: "attacker.example" } }, 403, "Forbidden host"],
  ["a foreign origin", { headers: { origin: "https://attacker.example" } }, 403, page],
  ["a page without an origin", { headers: { origin: "null", "content-type": "text/plain" } }, 403, page],
  ["the endpoint's own origin", { headers: { origin: `http://127.0.0.1:${port}` } }, 403, page],
  ["a form", { headers: { "content-type": "application/x-www-form-urlencoded" } }, 415, notJson],
  ["a type that only begins like JSON", { headers: { "content-type": "application/jsonp" } }, 415, notJson],
  ["no type", { headers: { "content-type": undefined } }, 415, notJson],
  ["no session", { method: "GET", headers: { host: "localhost" } }, 400, notFound],
  ["no session and no body", {}, 400, notFound],
  ["no session but a request", { body: listTools }, 400, notFound],
  ["an unknown session", { body: listTools, headers: { "mcp-session-id": "nope" } }, 404, notFound],
  ["a type with a character set", { headers: { "content-type": "Application/JSON; charset=utf-8" } }, 400, notFound],
])("%s is refused", async (_name, sent, status, answer) => {
  const type = answer === notFound ? "application/json" : "text/plain"
  expect(await send(sent)).toEqual({ status, type, text: answer })
  // A refused request must not leave a session behind.
  expect(mcp.sessionCount).toBe(0)
})

test("without the key every method is refused, and nothing tells the key", async () => {
  for (const method of ["GET", "POST", "DELETE"]) {
    // No key, a wrong one, the key without its scheme, a lower-case scheme, and the key with one
    // character too many: the match has to be exact.
    for (const Authorization of [undefined, "Bearer wrong", token, `bearer ${token}`, `Bearer ${token}x`]) {
      const { status, text } = await send({ method, headers: { Authorization } })
      expect(status).toBe(401)
      // The answer names the file that holds the key, so that an agent's owner can find it, but
      // not the key.
      expect(text).toContain(mcpTokenPath("/profile"))
      expect(text).not.toContain(token)
    }
  }
  expect(JSON.stringify(readLogs({ tail: 2000 }))).not.toContain(token)
})

test("a body that is no JSON is answered, also in a session", async () => {
  const { sessionId } = await connect()
  const broken = await send({ body: "{not json" })
  expect(broken).toMatchObject({ status: 500, type: "application/json" })
  expect(JSON.parse(broken.text)).toMatchObject({ error: { code: -32603 }, id: null })
  // An empty body and the JSON value null are both refused within a session, with 400 where broken
  // JSON got 500.
  expect(await send({ headers: { "mcp-session-id": sessionId } })).toMatchObject({ status: 400 })
  expect(await send({ body: "null", headers: { "mcp-session-id": sessionId } })).toMatchObject({ status: 400 })
})

test("an oversized body is refused, however it comes", async () => {
  const refused = { status: 413, type: "text/plain", text: "Request bodies over 16 MiB are refused" }
  const body = "x".repeat(17 * 1024 * 1024)
  // Only the header claims 16 MiB and one byte; the body is empty, so the stated length alone is
  // enough for a refusal.
  expect(await send({ headers: { "content-length": String(16 * 1024 * 1024 + 1) } })).toEqual(refused)
  expect(await send({ body })).toEqual(refused)
  // Chunked bodies state no length, so the bytes have to be counted as they arrive.
  expect(await send({ body, headers: { "transfer-encoding": "chunked" } })).toEqual(refused)
  expect(await send({ body: listTools })).toMatchObject({ status: 400 })
})

test("a session ends with its client, or when it has long been unused", async () => {
  const { transport } = await connect()
  expect(mcp.sessionCount).toBe(1)
  await transport.terminateSession()
  expect(mcp.sessionCount).toBe(0)

  const { client } = await connect()
  client.callTool({ name: "wait" }).catch(() => {})
  await vi.waitUntil(() => waiting)
  // sweep takes the time as an argument, so the test can name a later one without a fake clock. A
  // running call keeps its session, even past the limit.
  mcp.sweep(Date.now() + SESSION_IDLE_MS + 1000)
  expect(mcp.sessionCount).toBe(1)

  await client.close()
  await vi.waitUntil(() => waiting?.signal.aborted)
  // One second short of the limit the session stays, though its client is gone: closing a client
  // doesn't end its session.
  mcp.sweep(Date.now() + SESSION_IDLE_MS - 1000)
  expect(mcp.sessionCount).toBe(1)
  // Tried again and again, because the endpoint may need a moment after the abort until it counts
  // the call as over.
  await vi.waitUntil(() => {
    mcp.sweep(Date.now() + SESSION_IDLE_MS + 1)
    return mcp.sessionCount === 0
  })
})

test("a second endpoint answers nothing until the first has stopped", async () => {
  const second = new McpHttp(host, { idleMs: 50, sweepMs: 20 })
  // The port is taken, so start gives null instead of throwing, and the same object can be started
  // again later.
  expect(await second.start()).toBeNull()
  expect(readLogs().at(-1)).toMatchObject({
    level: "error",
    message: expect.stringContaining(`[mcp] cannot listen on 127.0.0.1:${port}: `),
  })
  const { client } = await connect()
  client.callTool({ name: "wait" }).catch(() => {})
  await vi.waitUntil(() => waiting)
  mcp.stop()
  // Checked without waiting: stop aborts running calls before it returns.
  expect(waiting?.signal.aborted).toBe(true)
  expect(await second.start()).toBe(url)

  // The first attempts may still go to the first endpoint's connections.
  const next = await vi.waitFor(() => connect())
  expect(second.sessionCount).toBe(1)
  await next.client.close()
  // No one calls sweep here; the endpoint's own timer, every 20 ms, finds the session after 50 ms
  // without use.
  await vi.waitUntil(() => second.sessionCount === 0)
  second.stop()
})
