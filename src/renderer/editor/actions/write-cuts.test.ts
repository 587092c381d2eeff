/*
 * Runs writeCuts against a test project that holds one text clip, and checks both the edits that
 * reach the project and the toast that the person sees. Before each test the project is loaded
 * anew, and each test then sets what serializing the clip answers: its text, a text that is drawn
 * by a component, or an error.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { node } from "../../../runtime/scene/test-tree"
import type { Timed } from "../cuts/clips/timed"
import { LOCK_HINT, type Plan, refuse } from "../cuts/plan/plan"
import { scene, settled, type TestProject, testProject } from "../project/test-project"
import { toast } from "../ui/toast"
import { writeCuts } from "./write-cuts"

const TITLE = "index.tsx:title"
const title = { key: TITLE, source: TITLE, lanes: ["V2"], origin: 0, scale: 1 } as unknown as Timed
/**
 * The clip runs to 10. Its head ends at 3, and what lay from 4 to 10 moves to 3, so the copy runs
 * from 3 to 9.
 */
const plan: Plan = { edits: [], delta: 0, cuts: [{ clip: title, at: 4, to: 3, headEnd: 3 }], note: "A1 stayed put." }

let opened: TestProject
let written: unknown[]

beforeEach(async () => {
  opened = testProject(() => scene({}, node("text", { __source: TITLE, end: 10 })))
  await opened.project.load()
  await settled()
  // This is the mock's own list of calls, so it fills while a test runs and can be compared
  // afterwards.
  written = opened.asked["project:apply-edits"]!.mock.calls
})

const answer = (text: { jsx?: string; error?: string; isDrawn?: boolean }) => {
  // One answer stands for whichever source is asked for, as the plan cuts a single clip.
  opened.asked["project:serialize"] = vi.fn(async (_id, [source]) => [{ source, ...text }])
}

test("a plan is written with its cuts, and then says what it has to", async () => {
  answer({ jsx: '<text id="title" end={10}>Title</text>' })
  await writeCuts(opened.project, plan, "Extract", [{ kind: "remove", source: "index.tsx:other" }])
  const copy = { kind: "insert", after: TITLE, props: { start: 3, end: 9 } }
  expect(written).toMatchObject([
    ["film", [{ source: TITLE, props: { end: 3 } }, copy, { kind: "remove" }], { label: "Extract" }],
  ])
  expect(toast()).toEqual({ text: "A1 stayed put.", kind: "info" })
})

test("a clip that a component draws loses nothing to a cut, as its second half would have no place", async () => {
  answer({ jsx: '<text id="title" end={10}>Title</text>', isDrawn: true })
  await writeCuts(opened.project, plan, "Extract", [{ kind: "remove", source: "index.tsx:other" }])
  expect(written).toMatchObject([["film", [{ kind: "remove" }], { label: "Extract" }]])
  expect(toast()?.text).toMatch(/^A1 stayed put. A component draws a clip there/)
})

test.each<[Plan, string]>([
  [refuse(LOCK_HINT), LOCK_HINT],
  [plan, `Cannot copy ${TITLE} (loop)`],
])("what can't be done is said, and nothing is written (%#)", async (plan, text) => {
  answer({ error: "loop" })
  expect(await writeCuts(opened.project, plan, "Lift")).toBeUndefined()
  expect([written, toast()]).toEqual([[], { text, kind: "error" }])
})
