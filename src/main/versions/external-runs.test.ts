/*
 * Drives `ExternalRuns` with a checkpoint that only records its requests in `saves`, so the tests
 * read titles, authors and order from there. A save takes 5 ms and a run idles out after 40 ms,
 * short enough for real timers. `begin` resolves once the saves queued for its project are
 * through, while a run's closing version comes from the idle timer, another key's call or an
 * explicit end.
 */
import { setTimeout as sleep } from "node:timers/promises"
import { beforeEach, expect, test, vi } from "vitest"
import { readLogs } from "../log/log"
import { agentLabel, ExternalRuns, type ExternalRunsTools, runKey } from "./external-runs"
import type { SaveRequest } from "./versions"

let saves: SaveRequest[]
beforeEach(() => {
  saves = []
})

const runs = (tools: Partial<ExternalRunsTools> = {}) =>
  new ExternalRuns({
    checkpoint: async (_project, request) => {
      await sleep(5)
      saves.push(request)
    },
    idleMs: 40,
    ...tools,
  })
/**
 * A run closed by its idle timer gives the test no promise to await, so this polls.
 */
const saved = (count: number) => vi.waitFor(() => expect(saves).toHaveLength(count), { interval: 5 })

test("an agent's calls make one run, between a version of the person's work and one of its own", async () => {
  const external = runs()
  const session = {}
  const first = external.begin("p", session, "Claude Code")
  // `begin` has not been awaited: the run exists, but names no writer until the version before it
  // is saved.
  expect(external.writer("p")).toBeUndefined()
  await first
  expect(saves).toHaveLength(1)
  expect(external.writer("p")).toEqual({ key: session, agent: "Claude Code" })

  await external.begin("p", session, "Claude Code")
  // Two calls are open, so this leaves one and starts no idle timer.
  external.finish("p", session)
  // One call is longer than the run may idle, and the next one comes soon enough.
  await sleep(60)
  external.finish("p", session)
  await external.begin("p", session, "Claude Code")
  external.finish("p", session)
  expect(saves).toHaveLength(1)

  await saved(2)
  expect(saves).toEqual([
    { title: "Your edits before Claude Code worked on it", kind: "auto", author: "You" },
    { title: "Changes while Claude Code worked on it", kind: "agent", author: "Claude Code", settled: true },
  ])
  expect(external.writer("p")).toBeUndefined()
  await external.endSession(session)
  expect(saves).toHaveLength(2)
})

test("all who called of late may be writing, until they leave", async () => {
  const external = runs()
  const [claude, codex] = [{}, {}]
  await external.begin("p", claude, "Claude Code")
  await external.begin("p", codex, "Codex")
  // The last argument keeps this call out of the list of writers, though it still takes over the
  // run.
  await external.begin("p", "cli:", "pelmor call", false)
  expect(external.writers("p").map(({ agent }) => agent)).toEqual(["Claude Code", "Codex"])
  await external.endSession(claude)
  expect(external.writers("p")).toEqual([{ key: codex, agent: "Codex" }])
  await external.endAll()
})

test.each([
  ["files changed from outside", async () => true],
  ["nobody can tell", () => Promise.reject(new Error("no"))],
])("when %s, the version before a run names nobody", async (_name, outsideSinceVersion) => {
  const external = runs({ outsideSinceVersion })
  await external.begin("p", {}, "An agent")
  expect(saves).toEqual([{ title: "Before an agent's next call", kind: "auto" }])
  await external.endAll({ quick: true })
  expect(saves[1]).toMatchObject({ title: "Changes while an agent worked on it", quick: true })
})

test("agents that take a project from each other get their versions in order", async () => {
  const external = runs()
  const [a, b, c] = [{}, {}, {}]
  await external.begin("p", a, "A")
  // Both begin in the same tick, so C replaces B before B's first version is saved. The queue
  // still holds open A, close A, open B, close B, open C, which gives the five titles.
  await Promise.all([external.begin("p", b, "B"), external.begin("p", c, "C")])
  expect(saves.map(({ title }) => title.replace(/Your edits before|Changes while| worked on it/g, ""))).toEqual([
    " A",
    " A",
    " B",
    " B",
    " C",
  ])
  expect(external.writer("p")?.key).toBe(c)
  // The run is C's by now, so neither A's finish nor the end of B's session may close it.
  external.finish("p", a)
  await external.endSession(b)
  expect(saves).toHaveLength(5)
  await external.endSession(c)
  expect(saves).toHaveLength(6)
})

test("the command's calls are one run, though each has a session of its own", async () => {
  const external = runs()
  for (const session of [{}, {}, {}]) {
    const key = runKey(session, "cli", "pelmor-cli")
    await external.begin("p", key, "pelmor call")
    external.finish("p", key)
    // The run's key is the string `cli:pelmor-cli` and not this session object, so the run
    // outlives each session.
    await external.endSession(session)
  }
  expect(saves).toHaveLength(1)
  expect(runKey({}, "external")).not.toBe(runKey({}, "external"))
})

test("a version that cannot be saved fails no call", async () => {
  const external = runs({ checkpoint: () => Promise.reject(new Error("the disk is full")) })
  await external.begin("p", {}, "Codex")
  await external.endAll()
  expect(readLogs({ contains: `Changes while Codex worked on it": the disk is full` })).toHaveLength(1)
})

// Known names match in any case. `constructor` is a key that plain objects inherit, so it comes
// back as it is only if the lookup looks at own keys.
test.each([
  ["claude-code", "Claude Code"],
  ["CODEX", "Codex"],
  ["pelmor-cli", "pelmor call"],
  ["external", "An agent"],
  [undefined, "An agent"],
  ["My-Agent", "My-Agent"],
  ["constructor", "constructor"],
])("the agent that calls itself %s is shown as %s", (name, label) => expect(agentLabel(name)).toBe(label))
