/*
 * Drives the chat session, the drafts and the closing question against a made-up main process, and
 * checks what is sent, what waits and what shows. All but the draft and the closing tests get
 * their panel from `startPanel`, which answers requests from a table and lets a test play the main
 * process's events through `tell` and `become`. Time is real: `settle` waits for pending promises
 * and short timers before results are read. Queues and drafts live at module level and outlast a
 * panel, so one test's leftovers can reach the next.
 */
import { createRoot } from "solid-js"
import { beforeEach, expect, test, vi } from "vitest"
import type { PublicChat } from "../../../../shared/chat/chat"
import type { ChatEvent } from "../../../../shared/chat/event"
import type { HarnessInfo } from "../../../../shared/chat/harness-info"
import type { Item } from "../../../../shared/chat/transcript"
import type { Main } from "../../project/main"
import { toast } from "../../ui/toast"
import { createChatList, stoppedByClosing } from "./chat-list"
import { createChatSession, type SessionOptions } from "./chat-session"
import { createDraft } from "./draft"
import { changeQueue } from "./queues"

// Vitest hoists this call above the imports, so the factory loads solid-js itself. The signal
// starts undefined, and its setter goes out as `found` for the last test to announce installed
// programs.
vi.mock("../welcome/cli-agents", async () => {
  const { createSignal } = await import("solid-js")
  const [cliAgents, found] = createSignal<unknown[]>()
  return { cliAgents, found }
})

const CLAUDE: HarnessInfo = {
  ...{ id: "claude", label: "Claude Code", path: "/bin/claude", status: "ready" },
  ...{ models: [], mode: "two-way", unverified: false },
}
/**
 * An idle chat of the project that `startPanel` uses by default. `more` is spread last, so it
 * overrides any of these values.
 */
const chatOf = (id: string, more: Partial<PublicChat> = {}): PublicChat => ({
  ...{ id, title: id, harness: "claude", projectId: "film", cwd: "/film", createdAt: 0, updatedAt: 0 },
  ...{ running: false, reviewing: false, pending: null, ...more },
})
const text = (id: string, words: string): Item => ({ id, kind: "assistant", text: words })
/**
 * `createSending` recognises a busy chat by this `code`, not by the words; without it the message
 * would end in an error toast instead of the queue. Being a function, it makes a fresh rejection
 * for each call.
 */
const busy = () => Promise.reject(Object.assign(new Error("A turn is already running"), { code: "busy" }))
/**
 * 60 ms outlasts the 40 ms for which deltas are gathered, so they show by then. It would be too
 * short for the 300 ms used while a film plays.
 */
const settle = () => new Promise((later) => setTimeout(later, 60))
const say = (words: string) => ({ text: words, attachments: [] })

type Answers = Record<string, (...values: never[]) => unknown>

/** A panel on a main process that has these chats, and answers what is asked as told. */
async function startPanel(chats: PublicChat[], answers: Answers = {}, options: Partial<SessionOptions> = {}) {
  // Each panel has its own listeners, so a test with two panels can tell one something that the
  // other doesn't hear.
  const listeners: [string, (...values: unknown[]) => void][] = []
  // The given answers come last and replace the defaults channel by channel.
  const known: Answers = {
    "chat:harnesses": () => [CLAUDE],
    "chat:list": () => chats,
    "chat:open": (id: string) => ({
      chat: chats.find((chat) => chat.id === id) ?? chatOf(id),
      items: [],
      pending: null,
      seq: 0,
    }),
    ...answers,
  }
  // A channel without an answer resolves to undefined. Being async, the mock also turns a plain
  // value into a promise, as callers that chain `catch` need.
  const invoke = vi.fn(async (channel: string, ...values: unknown[]) => known[channel]?.(...(values as never[])))
  const main = {
    invoke,
    on(event: string, listener: (...values: unknown[]) => void) {
      listeners.push([event, listener])
      return () => {}
    },
  } as unknown as Main
  const list = createChatList(main)
  // The list is read before the session exists, so the session starts with its chats known.
  await list.read()
  // Effects and cleanups of the session need an owner; `close` disposes of it, as closing the
  // panel would.
  const panel = createRoot((close) => {
    return { close, session: createChatSession({ projectId: "film", viewer: () => null, ...options }, main, list) }
  })
  // Lets the first chat open and the agents be read, unless a test holds an answer back.
  await settle()
  let seq = 0
  return {
    ...panel,
    /** What was sent, by chat. */
    sent: () =>
      invoke.mock.calls.flatMap(([channel, id, message]) =>
        channel === "chat:send" ? [`${id}: ${(message as { text: string }).text}`] : [],
      ),
    invoke,
    // The counter moves only when no number is given, because a default value is evaluated just
    // then.
    tell(chat: string, event: ChatEvent, number = ++seq) {
      for (const [name, listener] of listeners) if (name === "chat:event") listener(chat, event, number)
    },
    // Tells of a chat's new state. The open chat passes over `chat.updated`, so the number plays
    // no part in its transcript.
    become: (chat: PublicChat) => {
      for (const [name, listener] of listeners)
        if (name === "chat:event") listener(chat.id, { type: "chat.updated", chat }, seq)
    },
  }
}

// An emptied queue is dropped from the store. Without this, a message left waiting in `a` would
// make the next test's panel start paused.
beforeEach(() => {
  for (const chat of ["a", "b"]) changeQueue(chat, () => [])
})

test("events that come while a chat opens show once, after what was read", async () => {
  // Holds the promise's resolver, so the test decides when the opening ends.
  let answer = (_opened: object) => {}
  const opening = new Promise((open) => {
    answer = open
  })
  const { session, tell } = await startPanel([chatOf("a")], { "chat:open": () => opening })
  // Both events are held while loading. The answer below has `seq` 4, so number 4 is dropped as
  // already read and 5 is applied after it: item 1 stays "read", not "old".
  tell("a", { type: "item.completed", item: text("1", "old") }, 4)
  tell("a", { type: "item.completed", item: text("2", "new") }, 5)
  expect([session.loading(), session.items()]).toEqual([true, []])
  answer({ chat: chatOf("a"), items: [text("1", "read")], pending: null, seq: 4 })
  await settle()
  // "er" joins the "new" of item 2. A delta for an item that isn't there must leave the transcript
  // as it was.
  tell("a", { type: "item.delta", itemId: "2", text: "er" }, 6)
  tell("a", { type: "item.delta", itemId: "unknown", text: "?" }, 7)
  await settle()
  expect(session.items()).toEqual([text("1", "read"), text("2", "newer")])
})

test("messages wait for their own chat, also behind another one, and go one by one", async () => {
  const { session, become, sent } = await startPanel([chatOf("a", { running: true }), chatOf("b")])
  expect(await session.send(say("one"))).toBe(true)
  await session.send(say("two"))
  // With `b` on show, the end of `a`'s turn drains nothing: draining looks only at the chat on
  // show.
  session.open("b")
  become(chatOf("a"))
  await settle()
  expect([sent(), session.queue()]).toEqual([[], []])
  // Coming back to a chat with a queue pauses it, so nothing goes until the person sends it.
  session.open("a")
  await settle()
  expect([session.queue().map(({ text }) => text), session.paused()]).toEqual([["one", "two"], true])
  await session.sendQueued(session.queue()[0]!)
  become(chatOf("a", { running: true }))
  expect(session.paused()).toBe(true)
  // Removing "two" empties the queue, which lifts the pause. "three" is then queued behind the
  // running turn and goes by itself when that ends.
  session.unqueue(session.queue()[0]!.id)
  await session.send(say("three"))
  become(chatOf("a"))
  await settle()
  expect([sent(), session.queue()]).toEqual([["a: one", "a: three"], []])
})

test("a refusal because of another turn queues the message in the chat that it was for", async () => {
  const { session, become } = await startPanel([chatOf("a"), chatOf("b")], { "chat:send": busy })
  const sending = session.send(say("mine"))
  // The chat is switched while the send is under way. The message must land in the queue of `a`,
  // whose id was taken at the start, and not in that of `b`.
  session.open("b")
  expect(await sending).toBe(true)
  expect(session.queue()).toEqual([])
  become(chatOf("a", { running: true }))
  session.open("a")
  await settle()
  expect(session.queue().map(({ text }) => text)).toEqual(["mine"])
})

test("steering goes into the turn where the agent can take it, else it waits", async () => {
  const main = await startPanel([chatOf("a", { running: true })])
  await main.session.send(say("now"), true)
  expect(main.sent()).toEqual(["a: now"])
  // A one-shot agent can't be steered, so the same call with `steer` set ends in the queue.
  const oneShot = { "chat:harnesses": () => [{ ...CLAUDE, mode: "one-shot" }] }
  const other = await startPanel([chatOf("a", { running: true })], oneShot)
  await other.session.send(say("later"), true)
  expect([other.sent(), other.session.queue().length]).toEqual([[], 1])
})

test("two quick messages make one chat, and a refused one is told of", async () => {
  const { session, sent, invoke } = await startPanel([], { "chat:create": () => chatOf("a") })
  // No chat exists yet, so both sends wait for the same `making` promise, and each then delivers
  // its own message to `a`.
  await Promise.all([session.send(say("one")), session.send(say("two"))])
  expect([session.chatId(), sent()]).toEqual(["a", ["a: one", "a: two"]])
  expect(invoke.mock.calls.filter(([channel]) => channel === "chat:create")).toHaveLength(1)
  const missing = { "chat:harnesses": () => [{ ...CLAUDE, status: "not-installed" }] }
  const { session: blocked } = await startPanel([], missing)
  expect(await blocked.send(say("one"))).toBe(false)
  expect(toast()?.text).toMatch(/^Claude Code is not installed/)
})

test("an agent that can't answer is looked for again when the person comes back to write", async () => {
  const looks = async (status: string) => {
    const { session, invoke } = await startPanel([], { "chat:harnesses": () => [{ ...CLAUDE, status }] })
    session.lookAgain()
    return invoke.mock.calls.filter(([channel]) => channel === "chat:probe").map(([, id]) => id)
  }
  // Only the agents that can't answer are probed again; a ready one causes no request.
  expect([await looks("not-installed"), await looks("signed-out"), await looks("ready")]).toEqual([
    ["claude"],
    ["claude"],
    [],
  ])
})

test("what the main process refuses to change stays as it holds it", async () => {
  // One channel rejects and the other answers false, so both ways of refusing are covered.
  const refuse = { "chat:update": busy, "chat:respond": () => false }
  const { session } = await startPanel([chatOf("a", { model: "big" })], refuse)
  await session.setAuto(true)
  await session.pickHarness("codex")
  expect([session.autoApprove(), session.harness(), session.model()]).toEqual([false, "claude", "big"])
  expect(await session.respond("r", "skip")).toBe(false)
})

test("a new chat takes no model of another agent", async () => {
  const { session } = await startPanel([chatOf("a", { harness: "codex" })])
  await session.pickModel("gpt-9")
  session.open(null)
  // The model picked for the codex chat must not follow into a new chat, which is for claude here.
  expect([session.harness(), session.model()]).toEqual(["claude", ""])
  // The choice of an empty new chat outlasts the panel, as the next test shows, so `a` is opened
  // again for the tests that follow.
  session.open("a")
})

test("a new chat that the person asked for stays empty, and the view of another project stays here", async () => {
  const viewer = () => ({ projectId: "other" })
  const { session, close, invoke } = await startPanel([chatOf("a")], {}, { viewer })
  expect(session.chatId()).toBe("a")
  await session.send(say("hi"))
  // The chat belongs to `film` but the viewer shows `other`, so `deliver` sends null in place of
  // the view.
  expect(invoke).toHaveBeenCalledWith("chat:send", "a", expect.objectContaining({ viewer: null }))
  session.open(null)
  close()
  const again = await startPanel([chatOf("a")])
  expect(again.session.chatId()).toBe(null)
  again.session.open("a")
})

test("a draft waits in its place, with each file once", () => {
  const [film, other] = ["film", "other"].map((place) => createDraft(() => place))
  film!.setText("Make the intro")
  // The set drops the repeated path and the filter drops the empty one, which leaves one
  // attachment.
  film!.add(["/footage/logo.png", "", "/footage/logo.png"])
  // A second draft of the same place reads the same stored entry, so clearing it empties the first
  // as well.
  const back = createDraft(() => "film")
  expect([back.text(), back.attachments(), other!.text()]).toEqual([
    "Make the intro",
    [{ path: "/footage/logo.png", name: "logo.png", image: true }],
    "",
  ])
  back.clear()
  expect(film!.text()).toBe("")
})

test("who closes the window is asked about agents at work, and not about reviews", () => {
  const review = chatOf("review", { running: true, reviewing: true })
  // A running review alone gives no question; beside a running edit, only the edit is listed.
  expect(stoppedByClosing([chatOf("idle"), review])).toBeUndefined()
  expect(stoppedByClosing([review, chatOf("edit", { running: true })])?.list).toEqual(["edit"])
})

test("who has no agent is led to one: to another that is there, or to the one that they install", async () => {
  const { found } = (await import("../welcome/cli-agents")) as unknown as { found(agents: object[]): void }
  const codex: HarnessInfo = { ...CLAUDE, id: "codex", label: "Codex" }
  const missing = { status: "not-installed" } as const
  const agents = [{ ...CLAUDE, ...missing }, codex]
  const one = await startPanel([], { "chat:harnesses": () => agents })
  expect([one.session.hasNone(), one.session.standIn()?.label]).toEqual([false, "Codex"])
  one.close()

  // `missing` is spread after the agent, so it overrides the ready status of codex too.
  const none = await startPanel([], { "chat:harnesses": () => agents.map((agent) => ({ ...agent, ...missing })) })
  expect([none.session.hasNone(), none.session.standIn()]).toEqual([true, undefined])
  // Announcing the program makes the session probe it and switch to it without a pick by the
  // person.
  found([{ target: "codex", installed: true }])
  await settle()
  expect(none.invoke).toHaveBeenCalledWith("chat:probe", "codex")
  expect(none.session.harness()).toBe("codex")
  await none.session.pickHarness("claude")
  none.close()
})
