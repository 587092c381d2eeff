/*
 * Plays the main process with an event emitter and records what the page sends back through a
 * bridge of its own. Each test emits calls, gives the pending promises one turn of the event loop,
 * and then compares the whole record, order included, so a second reply or a stray log entry fails
 * it too.
 */
import { EventEmitter } from "node:events"
import { setImmediate as turn } from "node:timers/promises"
import { beforeEach, expect, test } from "vitest"
import { Failure } from "../../shared/failure"
import { answerCalls, type CallBridge } from "./rpc"

let main: EventEmitter
let invoked: unknown[][]

beforeEach(() => {
  main = new EventEmitter()
  invoked = []
  const bridge = {
    invoke: async (...call: unknown[]) => {
      // Does as a structured clone would with a function: the reply that succeeded is never
      // recorded, and the failed one follows.
      if (call.includes(uncloneable)) throw new Error("could not be cloned")
      invoked.push(call)
    },
    on: (event: string, listener: (...values: never[]) => void) => {
      main.on(event, listener as () => void)
      return () => {}
    },
  }
  answerCalls(bridge as unknown as CallBridge, {
    double: async (n: number) => n * 2,
    refuse: () => Promise.reject(new Failure("not-found", "There is no such scene.")),
    crash: () => {
      throw "odd"
    },
    bad: () => uncloneable,
    wait: (_argument: unknown, signal: AbortSignal) =>
      new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason))),
  })
})

const uncloneable = () => {}
const log = (level: string, text: unknown) => ["app:log", level, text, "worker"]

test.each([
  ["double", true, 4, []],
  ["refuse", false, { message: "There is no such scene.", code: "not-found" }, [/^\[worker\] refuse: .*no such scene/]],
  ["crash", false, { message: "odd" }, [/^\[worker\] crash: odd$/]],
  ["bad", false, { message: "could not be cloned" }, [/^\[worker\] bad: .*cloned/]],
  ["none", false, { message: "Unknown worker method none" }, [/^\[worker\] none: .*Unknown/]],
])("the method %s is answered once", async (method, ok, value, logged) => {
  main.emit("rpc:call", "id 1", method, 2)
  await turn()
  // `toEqual` passes over keys that are undefined, as `code` and `data` are for a plain error.
  expect(invoked).toEqual([
    ...logged.map((text) => log("error", expect.stringMatching(text))),
    ["rpc:reply", "id 1", ok, value],
  ])
})

test("a cancel ends the one call that it names, and is no error", async () => {
  main.emit("rpc:call", "id 1", "wait")
  main.emit("rpc:call", "id 2", "wait")
  // "id 1" stays pending, so any entry for it would show that the cancel reached too far. An id
  // that isn't live is ignored.
  main.emit("rpc:cancel", "id 2")
  main.emit("rpc:cancel", "long over")
  await turn()
  expect(invoked).toEqual([
    log("info", "[worker] wait: canceled"),
    ["rpc:reply", "id 2", false, { message: "The call was canceled.", code: "canceled" }],
  ])
})
