/*
 * Checks how clips keep their lanes from one derivation to the next, and what makes them lose
 * them. LaneMemory is stepped by hand through edits, builds and undos, with hints() read between
 * the steps to see what the next derivation would start from. The later tests give film states to
 * PastLanes and KeptLanes, and a view to soloLanes.
 */
import { expect, test, vi } from "vitest"
import { KeptLanes } from "./kept-lanes"
import { LaneMemory } from "./lane-memory"
import { PastLanes } from "./past-lanes"
import { soloLanes } from "./solo-lanes"
import { clip, derive } from "./test-scene"

test("lanes that were kept give way to those seen since", () => {
  const memory = new LaneMemory()
  memory.remember({ video: { a: 3 } })
  // Seen lanes win clip by clip: `a` stays on 3 although 1 was kept, while `b` and the whole audio
  // side, not seen so far, come from what was kept.
  memory.seed({ video: { a: 1, b: 2 }, audio: { a: 1 } })
  expect(memory.hints()).toMatchObject({ video: { a: 3, b: 2 }, audio: { a: 1 } })
})

test("a clip that is to come is expected on its lane until it has one", () => {
  const memory = new LaneMemory()
  memory.remember({ audio: { music: 2 } })
  memory.expect("audio", "tail", 2)
  // This derivation doesn't have `tail` yet, so the expectation has to outlive it. The next one
  // puts `tail` on 3, which ends the expectation of 2.
  memory.remember({ audio: { music: 2 } })
  expect(memory.hints().audio).toEqual({ music: 2, tail: 2 })
  memory.remember({ audio: { music: 2, tail: 3 } })
  expect(memory.hints().audio).toEqual({ music: 2, tail: 3 })
})

test("an undo forgets all lanes, once its source is on show", () => {
  const memory = new LaneMemory()
  const known = { video: { a: 1 } }
  memory.remember(known)
  memory.mounted()
  memory.undoing()
  // The failed undo brings the count back to 0, so the build after it returns before it clears
  // anything.
  memory.undoFailed()
  memory.mounted()
  expect(memory.hints()).toMatchObject(known)
  memory.undoing()
  expect(memory.hints()).toMatchObject(known)
  memory.mounted()
  expect(memory.hints()).toEqual({})
  // The first build was only that of the edit before.
  memory.remember(known)
  // The undo is still counted, so this build clears the lanes again. Only undone(), coming after a
  // build, takes the count to 0 and lets the next lanes stay.
  memory.mounted()
  expect(memory.hints()).toEqual({})
  memory.undone()
  memory.remember(known)
  memory.mounted()
  expect(memory.hints()).toMatchObject(known)
  // Only lanes were undone: the source is on show already.
  memory.undoing()
  // With no build since undoing(), the undo stays counted. The next build clears the lanes once
  // and then takes it off, so the one after that keeps them.
  memory.undone()
  memory.mounted()
  expect(memory.hints()).toEqual({})
  memory.remember(known)
  memory.mounted()
  expect(memory.hints()).toMatchObject(known)
})

test("a scene whose clips lie as before has the lanes that it had then", () => {
  const past = new PastLanes()
  const film = (end: number) => [clip("audio", "talk", 0, end), clip("audio", "music", 5, 9)]
  const now = (end: number) => derive(film(end))
  const before = derive(film(4), { prev: { audio: { "index.tsx:music": 2 } } })
  past.note(before, undefined)
  past.note(now(6), undefined)
  // With `talk` ending at 4 again the film lies as in the first note, so `music` gets its 2 from
  // there, although this derivation had no `prev`. A clip named in the second argument, as `talk`
  // is below, is left out of the answer.
  expect(past.find(now(4), undefined).audio).toEqual({ "index.tsx:talk": 1, "index.tsx:music": 2 })
  expect(past.find(now(4), { audio: { "index.tsx:talk": 3 } }).audio).toEqual({ "index.tsx:music": 2 })
})

test("a film between two quick edits, which nobody saw, has each clip where it was last seen", () => {
  const past = new PastLanes()
  const film = (talk: number, music: number) =>
    derive([clip("audio", "talk", talk, talk + 2), clip("audio", "music", music, music + 9)], {
      prev: { audio: { "index.tsx:talk": 2, "index.tsx:music": 3 } },
    })
  past.note(film(0, 5), undefined)
  past.note(film(1, 6), { audio: { "index.tsx:talk": 4 } })
  // Neither noted film has `talk` at 0 together with `music` at 7, so no single one can answer for
  // both clips.
  expect(past.find(derive([clip("audio", "talk", 0, 2), clip("audio", "music", 7, 16)]), undefined).audio).toEqual({
    "index.tsx:talk": 2,
    "index.tsx:music": 3,
  })
})

test("lanes are written down when they have settled, and only what is new", () => {
  vi.useFakeTimers()
  const write = vi.fn()
  const kept = new KeptLanes()
  // Lane 1 is replaced after 900 ms and never gets written. Keeping 2 once more at the end adds no
  // second call.
  for (const lane of [1, 2, 2]) {
    kept.keep("index.tsx:main", { video: { a: lane } }, write)
    vi.advanceTimersByTime(900)
  }
  vi.advanceTimersByTime(1000)
  kept.keep("index.tsx:main", { video: { a: 2 } }, write)
  vi.runAllTimers()
  expect(write.mock.calls).toEqual([[{ video: { a: 2 } }]])
  vi.useRealTimers()
})

test("a solo on a lane that has gone silences nothing", () => {
  const view = { lanes: { A1: { solo: true }, A2: { locked: true }, A9: { solo: true } } }
  expect([...soloLanes(view, [{ id: "A1" }, { id: "A2" }])]).toEqual(["A1"])
})
