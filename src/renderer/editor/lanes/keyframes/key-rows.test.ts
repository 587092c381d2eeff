/*
 * Checks which keyframe rows a lane shows and which key comes next on either side of the playhead.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { clip, derive } from "../test-scene"
import { keyRows, neighbourKey } from "./key-rows"

const track = (property: string) => node("keyframeTrack", { property })

test("a lane has a row for each animated prop of its clips, and a video's stand below its picture", () => {
  const film = clip("video", "film", 0, 5, {}, [node("effect", {}, track("value")), track("opacity")])
  const music = clip("audio", "music", 0, 5, {}, [track("volume")])
  const { video, audio } = derive([film, music])
  // Rows follow the order of the clip's children, so the effect's "value" comes before "opacity".
  const rows = [...video, ...audio].map((lane) => keyRows(lane).map((row) => row.track.props.property))
  expect(rows).toEqual([["value", "opacity"], [], [], [], ["volume"], []])
})

// The times needn't be sorted, and a key within 0.001 s of the playhead is passed over: from 2, a
// step forward gives 3 and a step back gives 1.
test("keys are gone through from the playhead, which may be on one", () => {
  const times = [3, 1, 2]
  expect([0, 2, 3].map((playhead) => neighbourKey(times, playhead, 1))).toEqual([1, 3, undefined])
  expect([2.5, 2, 1].map((playhead) => neighbourKey(times, playhead, -1))).toEqual([2, 1, undefined])
})
