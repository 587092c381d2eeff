/*
 * Runs the driver against recorded or scripted exchanges and checks what a chat would see of them.
 * Each test opens a session through openRecorded, drives it with send, steer or interrupt, and
 * compares the shown lines, the raw events and the outcome of the turn. Scripts list in order what
 * the program hears and says, so most begin with the same handshake.
 */
import { expect, test } from "vitest"
import type { ChatEvent } from "../../../../shared/chat/event"
import { openRecorded } from "../../test-program"
import { claudeDriver } from "./session"

const started = [
  { hear: { type: "control_request", request: { subtype: "initialize" } } },
  { say: { type: "control_response", response: { subtype: "success", request_id: "$request_id", response: {} } } },
]
/**
 * Whole messages without stream events before them, so each text gives a completed item and no
 * deltas.
 */
const said = (text: string) => ({ say: { type: "assistant", message: { content: [{ type: "text", text }] } } })
const result = (fields: object) => ({ say: { type: "result", subtype: "success", result: "", ...fields } })
/**
 * Events without a text item become "", so a comparison of the whole list also notices any extra
 * event.
 */
const textOf = (event: ChatEvent) => ("item" in event && "text" in event.item ? event.item.text : "")

test("a turn streams, asks once for a tool that is always allowed, and outlives the turns of others", async () => {
  const { session, events, ids, shown } = await openRecorded(claudeDriver, "claude.jsonl", ["Always allow"])
  const turn = session.send({ text: "Run it" })
  // The recording ends before the answer to the message: what came until then must not have ended the turn.
  await expect.poll(() => shown().at(-1)).toBe("assistant: Done.")
  expect(shown()).toEqual([
    "assistant: I run it.",
    "Bash wants to run\nnode build.js -> Always allow",
    "Bash done: 42",
    "assistant: Done.",
  ])
  const streamed = events.flatMap((event) => (event.type === "item.delta" ? [event.text] : []))
  expect(streamed).toEqual(["I r", "un it."])
  // Two cards open but only one gets an answer; the other is resolved as cancelled and doesn't
  // appear among the shown lines.
  expect(events.filter((event) => event.type === "request.opened")).toHaveLength(2)
  expect(events).toContainEqual(expect.objectContaining({ type: "request.resolved", outcome: "cancel" }))
  expect(ids).toEqual(["57d4527f"])
  // The turn is still open here, so closing the session is what settles it, as interrupted.
  await session.close()
  expect(await turn).toEqual({ status: "interrupted" })
})

// The first result names a message that is not of this turn, so it must not end it. The result
// after the interrupt reports an error, yet the turn counts as interrupted, not failed.
test("a steered turn ends with the answer to its last message", async () => {
  const { session, shown } = await openRecorded(claudeDriver, [
    ...started,
    { hear: { type: "user", message: { content: "First" } } },
    said("One."),
    { hear: { type: "user", message: { content: "Second" } } },
    said("Two."),
    result({ user_message_uuids: ["of another message"] }),
    { hear: { type: "control_request", request: { subtype: "interrupt", cancel_queued: true } } },
    result({ subtype: "error_during_execution", errors: ["stopped"] }),
  ])
  const turn = session.send({ text: "First" })
  await expect.poll(() => shown()).toEqual(["assistant: One."])
  // While a turn runs, a second send is rejected; only steer adds a message to it.
  await expect(session.send({ text: "Beside" })).rejects.toThrow("A turn is already running.")
  await session.steer({ text: "Second" })
  await expect.poll(() => shown()).toContain("assistant: Two.")
  await session.interrupt()
  expect(await turn).toEqual({ status: "interrupted" })
  expect(session.alive).toBe(true)
  await expect(session.steer({ text: "Late" })).rejects.toThrow("No turn is running")
})

// Without user_message_uuids the first result ends the turn, though two messages were sent. "Two."
// then comes with no turn open, so it starts one of the session's own, which the second result
// completes.
test("an older one names no messages, and answers all with each result", async () => {
  const { session, own } = await openRecorded(claudeDriver, [
    ...started,
    { hear: { type: "user", message: { content: "First" } } },
    said("One."),
    { hear: { type: "user", message: { content: "Second" } } },
    result({}),
    said("Two."),
    result({}),
  ])
  const turn = session.send({ text: "First" })
  await session.steer({ text: "Second" })
  expect(await turn).toEqual({ status: "completed" })
  await expect.poll(() => Promise.all(own)).toEqual([{ status: "completed" }])
})

test("what it does without a message is a turn of its own", async () => {
  const { session, own, events } = await openRecorded(claudeDriver, [
    ...started,
    said("The build is over."),
    result({}),
  ])
  await expect.poll(() => events.map(textOf)).toEqual(["The build is over."])
  expect(await Promise.all(own)).toEqual([{ status: "completed" }])
  expect(session.alive).toBe(true)
})

// Each row gives the end of the test's name, the steps after the message, and a part of the
// expected error. The first row keeps the subtype "success", so is_error alone has to make it a
// failure.
test.each([
  ["in a result", [result({ is_error: true, result: "API Error: 401", user_message_uuids: ["$uuid"] })], "sign in"],
  ["as its limit", [result({ subtype: "error_max_turns", user_message_uuids: ["$uuid"] })], "error max turns"],
  ["by its end", [{ warn: "one\ntwo" }, { exit: 3 }], "one\ntwo"],
  ["by its end without a word", [{ exit: 3 }], "exited unexpectedly"],
])("a failure that it tells %s is the turn's", async (_name, steps, error) => {
  const { session } = await openRecorded(claudeDriver, [...started, { hear: { type: "user" } }, ...steps])
  const outcome = await session.send({ text: "Go" })
  // A failed turn resolves with its error; it doesn't reject.
  expect(outcome).toEqual({ status: "failed", error: expect.stringContaining(error) })
})

// The program exits before any handshake, so opening itself rejects. With a session to resume, the
// error has a name of its own.
test.each([
  [{ resume: "lost" }, "No conversation found with session ID: lost", "ResumeError"],
  [{}, "Invalid API key · Please run /login", "needs you to sign in"],
])("a start with %j that fails says why", async (options, warn, error) => {
  const opening = openRecorded(claudeDriver, [{ warn }, { exit: 1 }], [], options)
  // Name and message are joined into one string, so a row can expect either.
  await expect(opening.catch((reason) => `${reason.name} ${reason.message}`)).resolves.toContain(error)
})

// Four reads bring up only two cards. The one inside the project passes with an empty answer. A
// denial isn't remembered, so the same path is asked about again, and allowing it for the chat
// also covers b.txt beside it.
test("outside the project the person decides, also where tools run without asking", async () => {
  const read = (path: string) => ({
    ...{ subtype: "hook_callback", callback_id: "pelmor-folder" },
    input: { hook_event_name: "PreToolUse", tool_name: "Read", tool_input: { file_path: path } },
  })
  const ask = (id: string, path: string, decision: object) => [
    { say: { type: "control_request", request_id: id, request: read(path) } },
    { hear: { type: "control_response", response: { request_id: id, response: decision } } },
  ]
  // Names the decision alone, though a denial also carries a reason for the agent.
  const decided = (permissionDecision: string) => ({ hookSpecificOutput: { permissionDecision } })
  const steps = [
    ...[...started, { hear: { type: "user" } }],
    ...ask("inside", "film.tsx", {}),
    ...ask("denied", "/srv/films/a.txt", decided("deny")),
    ...ask("allowed", "/srv/films/a.txt", decided("allow")),
    ...ask("opened", "/srv/films/b.txt", {}),
    said("Over."),
  ]
  const answers = ["Deny", "Allow for this chat"]
  const { session, shown } = await openRecorded(claudeDriver, steps, answers, { autoApprove: true })
  // No result ends this turn, so waiting for it here would hang.
  void session.send({ text: "Go" })
  const card = "Read files outside this project\n/srv/films/a.txt"
  await expect.poll(() => shown()).toEqual([`${card} -> Deny`, `${card} -> Allow for this chat`, "assistant: Over."])
})
