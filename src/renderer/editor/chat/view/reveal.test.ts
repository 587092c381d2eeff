/*
 * Checks what the chat calls the element that a tool call names, from describeTool through
 * subjectOf to nameIn.
 */
import { expect, test } from "vitest"
import type { Picture } from "../../project/picture/picture"
import { describeTool } from "../wording/tool-words"
import { subjectOf } from "../wording/words"
import { nameIn } from "./reveal"

const nodes = [
  { id: "st5hcc", tag: "scene", props: {} },
  { id: "k2m4x9", tag: "scene", props: { name: "Opening" } },
  { id: "p0q7rr", tag: "video", props: { src: "assets/harbour.mp4" } },
]
/**
 * Holds just the path that nameIn walks to find a node.
 */
const film = { mount: () => ({ world: { root: { walk: () => nodes } } }) } as unknown as Picture

// Neither "gone42" nor "intro" is in the film: the first passes for a made-up id and gets general
// words, the second is a word and stands for itself.
test.each([
  ["check", { id: "st5hcc" }, "the scene"],
  ["check", { id: "k2m4x9" }, "Opening"],
  ["capture", { id: "p0q7rr", times: [1] }, "harbour.mp4"],
  ["export", { id: "k2m4x9", path: "/out/final.mp4" }, "\u2068Opening\u2069 to final.mp4"],
  ["check", { id: "gone42" }, "part of the film"],
  ["check", { id: "intro" }, "intro"],
  ["check", {}, "the project"],
])("%s %j is said of %s", (tool, input, said) => {
  const name = `mcp__pelmor__${tool}`
  const words = describeTool({ id: "t", kind: "tool", name, title: name, input, status: "done" })
  expect(subjectOf(words, (id) => nameIn(film, id))).toBe(said)
})
