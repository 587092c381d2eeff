/*
 * Pins that tag and source together make a file distinct: five cuts of one file give two entries,
 * in order of first appearance.
 */
import { expect, test } from "vitest"
import { node } from "../../../runtime/scene/test-tree"
import { filesBelow } from "./named-files"

test("a film that cuts a file again and again names it once as a picture and once as a sound", () => {
  const cuts = ["video", "video", "audio", "video", "audio"].map((tag) => node(tag, { src: "talk.mp4" }))
  expect(filesBelow(node("scene", {}, ...cuts))).toEqual([
    { tag: "video", src: "talk.mp4" },
    { tag: "audio", src: "talk.mp4" },
  ])
})
