import { beforeEach, expect, test } from "vitest"
import { landing, UndoHistory, type UndoStep } from "./undo-history"

let history: UndoHistory
beforeEach(() => {
  history = new UndoHistory()
})

const step = (before: string, after: string, more: Partial<UndoStep> = {}): UndoStep => ({
  changes: [{ file: "/p/index.tsx", before, after }],
  at: 0,
  ...more,
})

test("batches of one gesture make one step, as long as they come close together", () => {
  history.add(step("a", "b", { coalesce: "drag", label: "Move", at: 0 }))
  history.add(step("b", "c", { coalesce: "drag", at: 1000 }))
  history.add(step("c", "d", { coalesce: "drag", label: "Move again", at: 3000 }))
  history.add(step("d", "e", { coalesce: "other", at: 3001 }))
  expect(history.state().steps).toEqual(["Move", "Move again", "Edit"])
  expect(history.ahead(-3)?.[2]?.changes).toEqual([{ file: "/p/index.tsx", before: "a", after: "c" }])
  // One edit that writes twice is one step however long it waits for a build.
  history.add(step("e", "f", { coalesce: "source-edit:1", label: "Overwrite", at: 4000 }))
  history.add(step("f", "g", { coalesce: "source-edit:1", label: "Overwrite", at: 9000 }))
  expect(history.state().steps).toEqual(["Move", "Move again", "Edit", "Overwrite"])
})

test("several steps go over at once and come back one by one", () => {
  for (const [before, after] of ["ab", "bc", "cd"])
    history.push(step(before!, after!, { label: `${before} to ${after}` }))
  const steps = history.ahead(-3)!
  expect(landing(steps, "undo", new Map([["/p/index.tsx", "d"]]))).toEqual({ texts: new Map([["/p/index.tsx", "a"]]) })
  expect(landing(steps, "undo", new Map([["/p/index.tsx", "by hand"]]))).toEqual({ changed: "/p/index.tsx" })
  history.moved(-3)
  expect(history.state()).toMatchObject({
    canUndo: false,
    last: { kind: "undo", label: "3 steps" },
    redoSteps: ["a to b", "b to c", "c to d"],
  })
  expect(history.ahead(-1)).toBeUndefined()
  expect(history.ahead(Number.NaN)).toBeUndefined()
  history.moved(1)
  expect(history.state()).toMatchObject({ undoLabel: "a to b", redoLabel: "b to c", last: { kind: "redo" } })
  history.push(step("b", "x"))
  expect(history.state().redoSteps).toEqual([])
})

test("a file changed otherwise ends the history that covers it, and no other", () => {
  history.push(step("a", "b"))
  history.forgetOver("/p/other.tsx")
  expect(history.state().canUndo).toBe(true)
  history.forgetOver("/p/index.tsx")
  expect(history.state()).toMatchObject({ canUndo: false, trimmed: true, last: undefined })
})

test("ids written by the compiler count as part of the steps on both sides", () => {
  history.push(step("a", "b"))
  history.push(step("b", "c"))
  history.moved(-1)
  history.fold("/p/index.tsx", "b", "b with ids")
  expect(history.ahead(-1)?.[0]?.changes[0]?.after).toBe("b with ids")
  expect(history.ahead(1)?.[0]?.changes[0]?.before).toBe("b with ids")
})

test.each([
  ["an hour of quick cuts", 2000, 1000, 2000],
  ["what has room of a long film", 200, 500_000, 128],
  ["a hundred steps of any film", 120, 1_000_000, 100],
])("the history keeps %s, and says where it began earlier", (_name, steps, size, kept) => {
  const text = (step: number) => `${step}`.padEnd(size)
  for (let count = 0; count < steps; count++) history.push(step(text(count), text(count + 1)))
  expect(history.state().steps).toHaveLength(kept)
  expect(history.state().trimmed).toBe(kept < steps)
})
