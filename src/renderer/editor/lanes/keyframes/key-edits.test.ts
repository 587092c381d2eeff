/*
 * Checks the edits that come out when keys are moved, cleared, toggled or added together with
 * their track. Small trees, or plain objects for the toggle, go into the planners, and the plans
 * are compared with edits spelled out by hand. Nothing is written to a source, so the order of
 * edits within a plan counts too.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { planClearKeys, planKeyLanding, planKeyToggle, planPenKey } from "./key-edits"

const key = (id: string, time: unknown) => node("keyframe", { id, __source: `index.tsx:${id}`, time, value: -6 })
const set = (id: string, props: object) => ({ kind: "set", source: `index.tsx:${id}`, props, keyed: false })
const remove = (id: string) => ({ kind: "remove", source: `index.tsx:${id}` })

// At 30 fps the tolerance is 0.5 / 30, about 0.017 s, so a key landing at 2.01 still hits the one
// at 2. In the last case "b" leaves 2 as "a" arrives, so only "c" has to go.
test.each([
  ["to a free moment", { a: 1.5 }, [set("a", { time: 1.5 })]],
  ["onto another one, which makes way", { a: 2.01 }, [set("a", { time: 2.01 }), remove("b")]],
  ["together, past each other's places", { a: 2, b: 3 }, [set("a", { time: 2 }), set("b", { time: 3 }), remove("c")]],
])("keys move %s", (_name, times: Record<string, number>, edits) => {
  const keys = [key("a", 1), key("b", "2s"), key("c", 3)]
  // The planner looks for keys to remove through each key's parent, so the keys need a track
  // although it isn't used here.
  node("keyframeTrack", { property: "volume" }, ...keys)
  const moved = keys.flatMap((each) => (times[each.id!] === undefined ? [] : [{ key: each, time: times[each.id!]! }]))
  expect(planKeyLanding(moved, 30)).toEqual(edits)
})

// "c" is alone in its track, so the track goes in its place, and tracks come before single keys.
test("keys go one by one, and a track with all of its keys", () => {
  const [a, b, c] = [key("a", 1), key("b", 2), key("c", 1)]
  node("keyframeTrack", { __source: "index.tsx:x" }, a, b)
  node("keyframeTrack", { __source: "index.tsx:y" }, c)
  expect(planClearKeys([a, c])).toEqual([remove("y"), remove("a")])
})

const track = "index.tsx:track"
const one = { source: "index.tsx:one", time: 1 }
const two = { source: "index.tsx:two", time: 2 }

test.each([
  ["removes the key there", { keys: [one, two], local: 1.01 }, [remove("one")]],
  ["removes the track with its last key", { keys: [one], local: 1 }, [remove("track")]],
  [
    "adds a key where there is none",
    { keys: [one], local: 3 },
    [{ kind: "insert", parent: track, tag: "keyframe", props: { time: 3, value: 0.5 } }],
  ],
  ["writes no second key where one can't be removed", { keys: [{ time: 3 }, one], local: 3 }, undefined],
  ["has no value to add", { keys: [one], local: 3, value: undefined }, undefined],
  ["leaves locked clips alone", { keys: [one], local: 1, isLocked: true }, undefined],
])("the toggle %s", (_name, at, edits) => {
  // The case is spread last, so an explicit undefined value replaces 0.5.
  expect(planKeyToggle({ track, tolerance: 0.02, value: 0.5, ...at })?.edits).toEqual(edits)
})

test("a prop's first key brings its track", () => {
  const [addTrack, addKey] = planPenKey({ owner: "index.tsx:clip" }, "opacity", { time: 1, value: 0.5 })
  expect(addTrack).toMatchObject({ parent: "index.tsx:clip", tag: "keyframeTrack", props: { property: "opacity" } })
  // The new track has only a pending address, and the key must name that same one as its parent.
  expect(addKey).toMatchObject({ parent: (addTrack as { source: string }).source, props: { time: 1, value: 0.5 } })
})
