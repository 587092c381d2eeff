/*
 * Feeds edits to a fresh UserEditLog and checks what its readers get for a position. Reading is a
 * step of its own: since and position hand out the current position, and an entry at or before it
 * no longer grows. The order of edits and reads in a test therefore decides how many entries there
 * are.
 */
import { beforeEach, expect, test } from "vitest"
import { type EditSource, UserEditLog } from "./user-edits"

let log: UserEditLog
beforeEach(() => {
  log = new UserEditLog()
})

const CLAUDE = { key: "session-1", agent: "Claude Code" }
const edit = (before: string, after: string, source: EditSource = "editor", file = "index.tsx") =>
  log.record({ file, before, after, source, ...(source === "agent" && { by: CLAUDE }) })

test("a run of edits reads as one patch, and a reader's position is never grown over", () => {
  edit("a\n", "b\n")
  edit("b\n", "c\n")
  // Both edits merged into one entry at position 2. Reading hands out 2, so the next edit has to
  // begin a new entry, and the patch below starts at c, not at a.
  const { seq } = log.since(undefined)
  expect(seq).toBe(2)
  edit("c\n", "d\n")
  edit("d\n", "e\n")
  const { changes, complete } = log.since(seq)
  expect(complete).toBe(true)
  expect(changes).toEqual([
    { file: "index.tsx", source: "editor", patch: "--- index.tsx\n+++ index.tsx\n@@ -1,1 +1,1 @@\n-c\n+e\n" },
  ])
  // From position 2 the file went c, d, e and back to c. A chain that ends as it began is dropped.
  edit("e\n", "c\n")
  expect(log.since(seq).changes).toEqual([])
})

test("each reader sees whose edits they are", () => {
  edit("a", "b", "agent")
  const sources = (options?: object) => log.since(0, options).changes.map(({ source, agent }) => [source, agent])
  expect(sources({ viewer: CLAUDE.key })).toEqual([["yours", "Claude Code"]])
  expect(sources()).toEqual([["agent", "Claude Code"]])
  // This joins the agent's edit in one chain of two sources, hence "mixed"; the agent's name stays
  // with it.
  edit("b", "c", "external")
  expect(sources()).toEqual([["mixed", "Claude Code"]])
  edit("c", "d", "editor", "b.tsx")
  // No position lies behind infinity, so only edits made in the editor are left.
  expect(sources({ outsideAfter: Number.POSITIVE_INFINITY })).toEqual([["editor", undefined]])
  expect(log.editedSince(0)).toEqual(new Set(["b.tsx"]))
})

test("a reader whose position fell out of the log is told so", () => {
  // Sources alternate so that no two edits merge: 201 entries, one more than the log holds. The
  // first is dropped, which puts position 0 out of reach and leaves 1 as the earliest that still
  // works.
  for (let count = 0; count <= 200; count++) edit(`${count}`, `${count + 1}`, count % 2 ? "editor" : "external")
  const { changes, complete } = log.since(0)
  expect([complete, changes.length, changes[0]?.patch]).toEqual([false, 1, undefined])
  expect(log.editedSince(0)).toBeNull()
  expect(log.since(1).complete).toBe(true)
})

test("a position that another log gave is never taken for one of this", () => {
  edit("a", "b")
  const { seq } = log.since(undefined)
  expect(log.since(seq + 5)).toMatchObject({ complete: false })
  expect(log.editedSince(seq + 5)).toBeNull()
  // The new log starts at 2, so the old position 1 lies before it. Had it started at 0, three
  // edits would have carried it past 1, and the old position would have passed for its own.
  log = new UserEditLog(seq + 1)
  for (const [before, after] of ["bc", "cd", "de"]) edit(before!, after!)
  expect(log.since(seq)).toMatchObject({ complete: false })
  expect(log.since(log.position())).toMatchObject({ complete: true, changes: [] })
})

test("patches share their room: a long one is left out, a short one behind it is not", () => {
  // Removed and added lines come to over 16,000 characters, more than the 12,000 that all patches
  // share. A patch left out uses up none of that room.
  const long = (mark: string) => Array.from({ length: 400 }, (_, line) => `${mark} line number ${line}\n`).join("")
  edit(long("old"), long("new"), "editor", "long.tsx")
  edit("a\n", "b\n", "editor", "short.tsx")
  expect(log.since(0).changes.map(({ file, patch }) => [file, patch !== undefined])).toEqual([
    ["long.tsx", false],
    ["short.tsx", true],
  ])
})

test("one changed sentence of a long paragraph is shown, and not all of it", () => {
  // The paragraph is one line of some 16,800 characters, and a patch by lines would hold it twice.
  // That is too long, so the patch by sentences is taken, with one sentence of context on either
  // side.
  const paragraph = (word: string) => `${"Some words. ".repeat(700)}Here is ${word}! ${"More words. ".repeat(700)}`
  edit(paragraph("one"), paragraph("two"), "editor", "script.md")
  const [{ patch = "" } = {}] = log.since(0).changes
  expect(patch).toContain("-Here is one!\n+Here is two!\n")
  expect(patch.length).toBeLessThan(200)
})

test("a version knows whether anything came from outside since", () => {
  // With no version marked yet, the log can't tell and answers true.
  expect(log.outsideSinceVersion()).toBe(true)
  log.markVersioned()
  edit("a", "b")
  expect(log.outsideSinceVersion()).toBe(false)
  edit("b", "c", "external")
  expect(log.outsideSinceVersion()).toBe(true)
})
