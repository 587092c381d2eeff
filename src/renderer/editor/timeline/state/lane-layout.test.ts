import { createRoot, createSignal } from "solid-js"
import { expect, test } from "vitest"
import type { Lane, Tracks } from "../../lanes/tracks"
import { scene, testProject } from "../../project/test-project"
import { createLaneLayout } from "./lane-layout"
import type { SceneLanes } from "./scene-lanes"

const videoLanes = (...ids: string[]) =>
  ({
    captions: [],
    video: ids.map((id, i) => ({ id, n: i + 1, side: "video", clips: [] }) as Partial<Lane>),
    audio: [],
  }) as Partial<Tracks> as Tracks

test("room for a new lane keeps no lane out of view when the timeline gets higher or loses a lane", () => {
  const { project } = testProject(() => scene({}))
  const [tracks, setTracks] = createSignal(videoLanes("V1", "V2", "V3"))
  const lanes = { tracks, captionLanes: () => [] } as Partial<SceneLanes> as SceneLanes
  const layout = createRoot(() => createLaneLayout(project, lanes))
  const laneH = layout.laneH(tracks().video[0]!)
  const show = (pane: number) => layout.setBodyH(2 * pane + 39)
  const top = () => layout.pane("video").tops.at(-1)

  show(2 * laneH)
  layout.setPaneScroll("video", 999)
  expect(top()).toBe(laneH)
  show(2 * laneH + 10)
  expect(top()).toBe(0)
  show(4 * laneH)
  expect(layout.pane("video").scroll).toBe(0)

  show(2 * laneH)
  layout.setPaneScroll("video", laneH)
  setTracks(videoLanes("V1", "V2"))
  expect(layout.pane("video").tops).toEqual([laneH, 0])
})
