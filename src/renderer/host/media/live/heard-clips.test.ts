/*
 * Checks which clips `clipsWithin` finds in the second after a given time, with their bounds in
 * scene seconds, their place in the source and their pace, all on times resolved from a small
 * mounted tree.
 */
import { expect, test } from "vitest"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { mount, node } from "../../../../runtime/scene/test-tree"
import { resolveWorld } from "../../../../runtime/timing/resolve"
import { clipsWithin } from "./heard-clips"

const sound = (id: string, props: Props) => node("audio", { id, src: "a.wav", ...props })

// In the last row `held` starts 1 s into a group that runs at double speed from second 1, so at 1
// + 1 / 2 = 1.5. Its own end would be 5.5, but the group cuts it at 3. Its pace is 2 × 1.5 = 3.
test.each<[string, SceneNode[], number, string[]]>([
  [
    "what plays and what begins within the second",
    [sound("now", { end: 4, sourceIn: 1 }), sound("soon", { start: 2.5, end: 5 }), sound("late", { start: 3.5 })],
    2,
    ["now 0-4 from 1 at 1", "soon 2.5-5 from 0 at 1"],
  ],
  ["nothing that is over or hidden", [sound("over", { end: 2 }), sound("off", { hidden: true })], 2, []],
  [
    "a clip no longer than what holds it, at the speed of both",
    [node("group", { start: 1, end: 3, playbackRate: 2 }, sound("held", { start: 1, end: 9, playbackRate: 1.5 }))],
    2,
    ["held 1.5-3 from 0 at 3"],
  ],
])("heard is %s", (_name, elements, time, expected) => {
  const world = mount(node("stage", {}, node("scene", {}, ...elements)))
  const spans = resolveWorld(world.stage, { info: () => ({ duration: 60 }) })
  const clips = clipsWithin(world.scenes()[0]!, time, 1, spans)
  expect(
    clips.map(({ node, from, to, sourceStart, pace }) => `${node.id} ${from}-${to} from ${sourceStart} at ${pace}`),
  ).toEqual(expected)
})
