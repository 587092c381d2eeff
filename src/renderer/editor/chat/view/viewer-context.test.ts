/*
 * Checks what readViewer makes of a project, both the viewer that goes with a message and the
 * labels of its chips, and what omit then takes away. A plain object with a fixed playhead and
 * work area plays the project.
 */
import { expect, test } from "vitest"
import type { SceneNode } from "../../../../runtime/scene/node"
import { omit, readViewer, type Viewed } from "./viewer-context"

const element = (tag: string, props: object, source?: string, id?: string) =>
  ({ tag, props, source, id }) as unknown as SceneNode

const film = (scene: object, selected: SceneNode[] = []) =>
  ({
    id: "film",
    info: () => ({ name: "Film" }),
    playhead: { calm: () => 0, time: () => 754.004, playing: () => false },
    picture: {
      scene: () => element("scene", scene, "index.tsx:main", "main"),
      sceneId: () => null,
      workarea: () => [1, 4],
    },
    selection: { nodes: () => selected },
  }) as unknown as Viewed

// Three elements are selected, and the chip is expected to count two. The selected video has no
// name, so its label is the file name without the folder.
test("a message says what the editor shows, and leaves out what the person took off", () => {
  const selected = [
    element("text", { name: " Title " }, "index.tsx:a", "a"),
    element("video", { src: "assets/Harbour wide.mp4" }, "index.tsx:b", "yabff4"),
    element("video", {}),
  ]
  const { viewer, chips } = readViewer(film({ name: "Intro", workarea: [1, 4] }, selected))
  expect(chips.map(({ label }) => label)).toEqual(["Intro", "0:01.0-0:04.0", "2 clips"])
  expect(viewer).toMatchObject({
    time: 754,
    range: { start: 1, end: 4 },
    selected: "index.tsx:b",
    selectedLabel: "Harbour wide.mp4",
  })
  expect(omit(viewer, new Set(["time", "selection"]))).toMatchObject({ time: undefined, range: null, selection: [] })
  expect(omit(viewer, new Set(["scene"])).dismissed).toBe(true)
})

// The picture still gives a work area of 1 to 4, but the scene has no such prop, so no range is
// expected. The chip shows the playhead instead: 754 seconds are 12:34.0.
test("without names, a range or a selection there is still a place", () => {
  const { viewer, chips } = readViewer(film({}))
  expect([chips.map(({ label }) => label), viewer.range]).toEqual([["main", "12:34.0"], null])
})
