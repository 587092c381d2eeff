/*
 * Checks what is told of props and values that the language doesn't know. The table pairs a
 * mistake with a piece of the sentence expected for it, and the last test feeds in valid trees
 * that must stay silent. Every element goes through one helper, which puts it into a scene and
 * collects the messages for that whole scene.
 */
import { expect, test } from "vitest"
import type { SceneNode } from "../../../runtime/scene/node"
import { mount, node } from "../../../runtime/scene/test-tree"
import { unknownProps } from "./known-props"

function told(element: SceneNode): string[] {
  // The scene itself is looked at too, so its own props must raise nothing: __source is skipped
  // for its underscores, and fps may be a text because scenes read numbers from texts.
  const scene = node("scene", { id: "main", __source: "index.tsx:main", fps: "25" }, element)
  mount(node("stage", {}, scene))
  return unknownProps(scene).map(({ message }) => message)
}

/**
 * A track's property is checked against the props of the element that holds it, so this has to
 * stand inside one.
 */
const track = (property: string) => node("keyframeTrack", { property })

// The cases with a transition record stand in a sequence, because outside of one the check stops
// at that fact and never gets to the type or the props. Suggestions come from two places: a table
// of foreign names, which leads from top to y and from strokeWidth to <stroke>, and otherwise the
// nearest known spelling. For className the check makes no guess, so the sentence goes straight on
// to where all props are listed.
test.each<[sentence: string, element: SceneNode]>([
  ["There is no prop fontsize for <text>, so it does nothing. Did you mean fontSize?", node("text", { fontsize: 64 })],
  ["Did you mean cornerRadius?", node("rect", { borderRadius: 8 })],
  ["Did you mean y?", node("text", { top: 8 })],
  ["There is no prop className for <rect>, so it does nothing. All are", node("rect", { className: "a" })],
  ["Did you mean sourceOut?", node("video", { sourceEnd: 8 })],
  ["Did you mean easing?", node("keyframe", { ease: "easeIn" })],
  ["Did you mean <stroke> inside it?", node("rect", { strokeWidth: 8 })],
  [
    "There is no prop zIndex for <rect>, so it does nothing. All are in .pelmor/jsx/index.d.ts.",
    node("rect", { zIndex: 8 }),
  ],
  ["There is no prop width for <audio>", node("audio", { src: "a.mp3", width: 3 })],
  [
    'There is no type "zoomIn" for <animation>, so it counts as unset. There are fade',
    node("animation", { type: "zoomIn" }),
  ],
  ['Did you mean "slideUp"?', node("animation", { type: "slideup" })],
  ["There are blur, hueRotate, brightness", node("effect", { type: "glow" })],
  [
    'no type "wipe" for the transition of <image>, so it counts as unset.',
    node("sequence", {}, node("image", { transition: { type: "wipe" } })),
  ],
  [
    'transition="dissolve" of <image> does nothing. Write transition={{ type: "dissolve" }}.',
    node("sequence", {}, node("image", { transition: "dissolve" })),
  ],
  [
    "There is no prop length for the transition of <image>",
    node("sequence", {}, node("image", { transition: { length: 2 } })),
  ],
  ['Did you mean "easeIn"?', node("keyframe", { easing: "ease-in" })],
  ['Did you mean "opacity"?', node("text", {}, track("opactiy"))],
  ['x="100px" of <rect> is a text and no number, and counts as unset. Write x={100}.', node("rect", { x: "100px" })],
  ['start="soon" of <rect> is no time and counts as unset.', node("rect", { start: "soon" })],
  ['fill="#ff000080" of <rect> shows opaque', node("rect", { fill: "#ff000080" })],
  ['"Doors open" stands in no <text>, so nobody sees it.', node("group", {}, " Doors open ")],
  ["Styles load no files", node("html", {}, node("div", { style: { background: 'url("a.png")' } }))],
  ['fill="#12" of <rect> is no colour and shows as black.', node("rect", { fill: "#12" })],
])("%s", (sentence, element) => {
  // The list must hold exactly one message, so a mistake that is told twice fails as well.
  expect(told(element)).toEqual([expect.stringContaining(sentence)])
})

test("a transition outside of a sequence is told of", () => {
  // Builds a new element on each call, as the two trees below each need their own.
  const faded = () => node("image", { src: "a.png", transition: { type: "dissolve" } })
  expect(told(faded())).toEqual([expect.stringContaining("only clips that stand in a <sequence> have one")])
  expect(told(node("sequence", {}, faded()))).toEqual([])
})

test("nothing is said of what the language knows, nor of what stands on a page", () => {
  // Neither url names a file: one holds its data and the other points to an id in the page, and
  // the pattern for styles passes over both.
  const inline = { style: "background: url('data:image/png;base64,aaaa')", fill: "url(#a)" }
  const page = node("html", {}, node("div", { class: "a", ...inline }, node("text", { dy: 3 })))
  const { children } = node(
    "group",
    {},
    node("text", { start: "45f", end: "01:30", fontWeight: "700", color: "#fff", __source: "a" }, track("leading")),
    node("text", { color: "red" }, "Doors", node("text", {}, "open"), node("textRange", {}, " ")),
    node("captions", { x: "40", colors: ["red"] }),
    node(
      "sequence",
      {},
      node("video", { transition: { type: "dissolve", duration: "500ms" } }, track("uniforms.size")),
    ),
    node("keyframe", { easing: "cubicBezier(0.2, 0, 0, 1)", value: "red" }),
    node("marker", { color: "sky" }),
    page,
  )
  // Each child is tried in a scene of its own, without the group that held them here.
  expect(children.flatMap(told)).toEqual([])
})
