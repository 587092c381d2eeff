import { expect, test, vi } from "vitest"
import type { ChatEvent } from "../../shared/chat/event"
import { JsonRpcPeer, RpcError } from "./json-rpc"
import { LineReader } from "./line-reader"
import { QuestionBox } from "./question-box"

test.each([
  ["in pieces", ["one\ntw", "o\r\n  three  \n"], ["one", "two", "three"]],
  ["with blank lines", ["\n   \n\nreal\n"], ["real"]],
  ["past one that can't be handled", ["bad\ngood\n"], ["good"]],
  ["past one without end", ["x".repeat(2 ** 26 + 1), "\nnext\n"], ["next"]],
  ["with the last one unfinished", ["tail"], ["tail"]],
])("lines come out whole: %s", (_name, pieces, lines) => {
  const heard: string[] = []
  const reader = new LineReader((line) => {
    if (line === "bad") throw new Error(line)
    heard.push(line)
  })
  for (const piece of pieces) reader.feed(piece)
  reader.flush()
  reader.flush()
  expect(heard).toEqual(lines)
})

/** Two ends of one connection. */
function connected() {
  const near: JsonRpcPeer = new JsonRpcPeer((line) => far.handle(line))
  const far: JsonRpcPeer = new JsonRpcPeer((line) => near.handle(line))
  return { near, far }
}

test("each end asks the other, and failures keep their code", async () => {
  const { near, far } = connected()
  far.onRequest = (method, params) => {
    if (method === "add") return Object.values(params as object).reduce((a, b) => a + b)
    throw method === "plain" ? new Error("plain") : new RpcError(42, "mine", "why")
  }
  expect(await near.request("add", { x: 2, y: 3 })).toBe(5)
  await expect(near.request("refuse")).rejects.toMatchObject({ code: 42, message: "mine", data: "why" })
  await expect(near.request("plain")).rejects.toMatchObject({ code: -32603, message: "plain" })
  await expect(far.request("any")).rejects.toMatchObject({ code: -32601, message: "Method not found: any" })
})

test("a connection that ends, or an end that is silent, fails what waits", async () => {
  const sent: string[] = []
  const peer = new JsonRpcPeer((line) => sent.push(line))
  const closed = vi.fn()
  peer.onClose = closed
  await expect(peer.request("slow", {}, 50)).rejects.toThrow("slow got no answer within 0.05 s.")
  for (const line of ["not json", "null", "3", "{}", '{"id":1,"result":2}']) peer.handle(line)
  const waiting = peer.request("more")
  peer.end(3)
  peer.end(4)
  await expect(waiting).rejects.toThrow("The process exited with code 3.")
  await expect(peer.request("late")).rejects.toThrow("Cannot call late: the connection is closed.")
  peer.notify("late")
  expect(closed.mock.calls).toEqual([[3]])
  expect(sent).toHaveLength(2)
})

function box() {
  const events: ChatEvent[] = []
  const questions = new QuestionBox((event) => events.push(event))
  const ask = (id: string, options = {}) => questions.ask([{ id, question: id, options: [] }], options)
  const open = () => events.flatMap((event) => (event.type === "request.opened" ? [event.request] : []))
  return { questions, events, ask, open }
}

test("one card shows at a time", async () => {
  const { questions, events, ask, open } = box()
  const first = ask("a", { type: "permission" })
  const second = ask("b")
  expect([questions.size, open().length]).toEqual([2, 1])
  const { id } = open()[0]!
  expect(questions.settle(id, "skip")).toBe(true)
  expect(questions.settle(id, "skip")).toBe(false)
  const response = { answers: { b: ["yes"] } }
  questions.settle(open()[1]!.id, response)
  expect(await Promise.all([first, second])).toEqual(["skip", response])
  const types = ["request.opened", "request.resolved", "item.completed"]
  expect(events.map(({ type }) => type)).toEqual([...types, ...types])
  expect(events[2]).toMatchObject({ item: { answers: null, permission: true } })
})

test("what is withdrawn or stopped leaves no card behind", async () => {
  const { questions, events, ask } = box()
  const [shown, queued] = [new AbortController(), new AbortController()]
  const asked = [ask("a", { signal: shown.signal }), ask("b", { signal: queued.signal }), ask("c"), ask("d")]
  queued.abort()
  expect(questions.size).toBe(3)
  shown.abort()
  questions.cancelAll()
  expect(await Promise.all(asked)).toEqual(["cancel", "cancel", "cancel", "cancel"])
  expect(await ask("e", { signal: shown.signal })).toBe("cancel")
  expect(events.map(({ type }) => type)).toEqual([
    "request.opened",
    "request.resolved",
    "request.opened",
    "request.resolved",
  ])
})
