/*
 * Drives `RendererCalls` against a page that merely records what it is sent. A test starts a call
 * with `begin`, finds its id in the page's record, then answers through `reply` or emits one of
 * the page's events. Before each test, `page`, `target` and `worker` are made anew, and building
 * the worker is what sets `reply`. Many tests fill the pool's three places, since a place that is
 * not given back shows only when a later call gets stuck.
 */
import { EventEmitter } from "node:events"
import { setImmediate as turn } from "node:timers/promises"
import { beforeEach, describe, expect, test } from "vitest"
import type { Caller, Calls, Page, PageEvents } from "../../shell/shell"
import type { HeldLimits } from "./held-pages"
import { type CallOptions, RendererCalls } from "./renderer-calls"

/** Notes what it is sent; the test decides what becomes of it. */
class FakePage implements Pick<Page, "isGone" | "send" | "end" | "on"> {
  readonly events = new EventEmitter()
  readonly sent: unknown[][] = []
  isGone = false

  send(...message: unknown[]) {
    this.sent.push(message)
  }

  /**
   * Sets `isGone` before it emits, so that listeners already find the page gone. The emit is
   * synchronous: calls that wait on this page are rejected before `end` returns.
   */
  end() {
    this.isGone = true
    this.events.emit("crashed", { reason: "crashed", exitCode: 5 })
  }

  /**
   * Gives back the function that takes the listener off, which `RendererCalls` runs when a call is
   * over.
   */
  on<E extends keyof PageEvents>(event: E, listener: (detail: PageEvents[E]) => void) {
    this.events.on(event, listener)
    return () => this.events.off(event, listener)
  }

  /** The id of the call that was sent as the nth. */
  id(nth = 0) {
    // Cancel messages are in the same record and would shift the count, so they are left out.
    return this.sent.filter(([channel]) => channel === "rpc:call")[nth]?.[1] as string
  }
}

let page: FakePage
let target: () => Promise<FakePage>
let worker: RendererCalls
let reply: (id: string, ok: boolean, value?: unknown, from?: Partial<Caller>) => void

// The worker asks `target` at the time of a call, so a test can put another page or a failure in
// place after the worker is built.
beforeEach(() => {
  page = new FakePage()
  target = async () => page
  worker = createCalls()
})

/** Without limits of its own it asks no page whether it still hears: no test lasts that long. */
function createCalls(limits?: HeldLimits): RendererCalls {
  // Catches the handler that the worker registers and wraps it as `reply`. The caller is the
  // current page's main frame unless `from` says otherwise, and `page` is looked up at each reply.
  const handle: Calls["handle"] = (_channel, answer) => {
    reply = (...[id, ok, value, from]) => {
      const caller = { page, isMainFrame: true, address: "", ...from } as Caller
      answer(caller, ...([id, ok, value] as never[]))
    }
  }
  return new RendererCalls({ handle } as Calls, async (use) => use((await target()) as never), limits)
}

/** Sends a call and waits until it has reached the page, if it does. */
async function begin(options?: CallOptions) {
  const answer = worker.call("capture", { id: "a" }, options)
  // Keeps a rejection that comes before the test looks at it from being reported as unhandled;
  // `answer` itself still rejects.
  answer.catch(() => {})
  await turn()
  // Wrapped in an object, because an async function that returned the promise itself would wait
  // for the answer.
  return { answer }
}

test("a call gives the page's answer, and leaves no listener behind", async () => {
  const { answer } = await begin({ timeoutMs: 5000, signal: new AbortController().signal })
  expect(page.sent).toEqual([["rpc:call", expect.any(String), "capture", { id: "a" }]])
  reply(page.id(), true, { images: [] })
  expect(await answer).toEqual({ images: [] })
  // The time limit and the signal don't show up here, just the listeners for the page's events.
  expect(page.events.eventNames()).toEqual([])
})

// A failure without a code gets "failed", and a value without a message becomes the message as
// text, as "odd" does.
test.each([
  [
    { message: "No such scene.", code: "not-found" },
    { message: "No such scene.", code: "not-found" },
  ],
  [{ message: "Unknown worker method capture" }, { message: "Unknown worker method capture", code: "failed" }],
  ["odd", { message: "odd", code: "failed" }],
])("a method's failure %j reaches the caller", async (value, failure) => {
  const { answer } = await begin()
  reply(page.id(), false, value)
  await expect(answer).rejects.toMatchObject(failure)
})

// A refused reply must leave the call open. Had one of the first three settled it, the answer
// would be "forged", as a promise keeps its first result.
test("only the page that was called can answer, from its main frame", async () => {
  const { answer } = await begin()
  reply(page.id(), true, "forged", { page: new FakePage() as never })
  reply(page.id(), true, "forged", { isMainFrame: false })
  reply("another id", true, "forged")
  reply(page.id(), true, "own")
  expect(await answer).toBe("own")
})

describe("a call ends, and gives its place back, when", () => {
  const abort = new AbortController()

  test.each<[string, CallOptions, () => void, string, string, boolean]>([
    [
      "the page's process ends",
      {},
      () => page.events.emit("crashed", { reason: "killed", exitCode: 9 }),
      "The app's renderer crashed (killed) before replying",
      "unavailable",
      false,
    ],
    [
      "the page reloads",
      {},
      () => page.events.emit("navigating"),
      "The app reloaded before replying",
      "unavailable",
      false,
    ],
    [
      "the window closes",
      {},
      () => page.events.emit("closed"),
      "The app window closed before replying",
      "unavailable",
      false,
    ],
    ["its time is over", { timeoutMs: 20 }, () => {}, "capture timed out", "unavailable", true],
    ["its caller aborts", { signal: abort.signal }, () => abort.abort(), "The call was canceled.", "canceled", true],
  ])("%s", async (_name, options, happen, message, code, isPageTold) => {
    // Three calls take all the pool's places, so each way to end is tried with the pool full.
    const lost = await Promise.all([1, 2, 3].map(() => begin({ ...options, pooled: true })))
    happen()
    for (const { answer } of lost) await expect(answer).rejects.toMatchObject({ message, code })
    // The page is told to stop where the caller or the clock gave up, not where the page itself
    // crashed, reloaded or closed.
    const told = page.sent.filter(([channel]) => channel === "rpc:cancel").map(([, id]) => id)
    expect(told).toEqual(isPageTold ? [0, 1, 2].map((nth) => page.id(nth)) : [])
    // The id is no longer known by now, so this reply must pass without effect.
    reply(page.id(), true, "too late")

    // A new page starts an empty record, so ids count from 0 again. All three calls must be sent
    // at once: with one place still taken, `page.id(2)` would find no call.
    page = new FakePage()
    const next = await Promise.all([1, 2, 3].map(() => begin({ pooled: true })))
    for (const nth of [0, 1, 2]) reply(page.id(nth), true, nth)
    expect(await Promise.all(next.map(({ answer }) => answer))).toEqual([0, 1, 2])
  })
})

test("a page that hears nothing any more is ended, one that only takes long is not", async () => {
  worker = createCalls({ askEveryMs: 20, heldMs: 200 })
  const { answer } = await begin()
  let pings = 0
  // Replaced after "capture" was sent, so that call stays open throughout. Pings 1 and 2 are
  // answered and the page lives on; ping 3 is not, and after 200 ms the page is ended. The cancel
  // that follows the lost ping carries no method and isn't counted.
  page.send = (_channel, id, method) => {
    if (method === "ping" && ++pings < 3) queueMicrotask(() => reply(id as string, true))
  }
  await expect(answer).rejects.toMatchObject({
    message: "The app's renderer was held up by something that it drew, and ended before replying",
    code: "unavailable",
  })
  expect([page.isGone, pings]).toEqual([true, 3])
})

test("three pooled calls run at once, the others follow in their order; a call beside the pool never waits", async () => {
  const pooled = ["a", "b", "c", "d", "e"].map((name) => worker.call(name, undefined, { pooled: true }))
  await turn()
  worker.call("fonts")
  await turn()
  const sent = () => page.sent.map(([, , method]) => method)
  expect(sent()).toEqual(["a", "b", "c", "fonts"])
  // "b" has index 1. Its failure frees one place, which goes to "d", while "e" goes on waiting.
  reply(page.id(1), false, { message: "b failed" })
  await expect(pooled[1]).rejects.toThrow("b failed")
  await turn()
  expect(sent()).toEqual(["a", "b", "c", "fonts", "d"])
})

test("whoever aborts is free at once, also before the call has a place or a page", async () => {
  const canceled = { message: "The call was canceled.", code: "canceled" }
  const running = await Promise.all([1, 2, 3].map(() => begin({ pooled: true })))
  const abort = new AbortController()
  const waiting = await begin({ pooled: true, signal: abort.signal })
  abort.abort()
  // Rejects while the three running calls still hold every place, so the abort doesn't wait for
  // the queue.
  await expect(waiting.answer).rejects.toMatchObject(canceled)
  await expect(worker.call("capture", {}, { signal: abort.signal })).rejects.toMatchObject(canceled)
  // Now the aborted call's turn comes in the queue. It must stop before it reaches the page, which
  // leaves the record at three messages.
  for (const nth of [0, 1, 2]) reply(page.id(nth), true, "done")
  await Promise.all(running.map(({ answer }) => answer))
  await turn()
  expect(page.sent).toHaveLength(3)
})

test("a page that does not come, or has gone, fails the call and frees its place", async () => {
  target = () => Promise.reject(new Error("The app did not become ready in time"))
  // One round more than the pool has places: if failures kept theirs, the fourth call would never
  // settle.
  for (let n = 0; n < 4; n++) await expect(worker.call("check", {}, { pooled: true })).rejects.toThrow("ready in time")
  target = async () => page
  page.isGone = true
  await expect(worker.call("check", {}, { pooled: true })).rejects.toMatchObject({
    message: "The app's renderer is not available",
    code: "unavailable",
  })
  expect(page.sent).toEqual([])
})
