/*
 * Each row pairs a node with the exact markup expected once it is wrapped in an `html` node and
 * serialized. The wrapper never shows in the result, since only what lies below it is written.
 * Strings are compared whole, so the order of attributes and style properties counts too.
 */
import { expect, test } from "vitest"
import type { SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import { serializeHtml } from "./markup"

test.each<[string, SceneNode, string]>([
  [
    "class names and styles",
    node("p", {
      class: "a",
      classList: { "b c": true, d: false },
      style: { opacity: 0.5, width: 10, marginTop: "1em", "--Gap": "2px", color: null },
    }),
    '<p class="a b c" style="opacity:0.5;width:10px;margin-top:1em;--Gap:2px"></p>',
  ],
  [
    "attributes without those of the composition",
    node("input", {
      id: "a",
      __source: "index.tsx:a",
      checked: true,
      disabled: false,
      title: `"<&>"`,
      // Functions have no written form here, so the handler must leave no trace in the expected
      // string.
      onInput: () => {},
    }),
    '<input id="a" checked="true" title="&quot;&lt;&amp;&gt;&quot;"/>',
  ],
  [
    "text, raw markup and plain content",
    node("div", {}, "a < b", node("i", { innerHTML: "<b>c</b>" }, "d"), node("u", { textContent: "<e>" })),
    "<div>a &lt; b<i><b>c</b></i><u>&lt;e&gt;</u></div>",
  ],
  [
    "no decorations, but the masks of a drawing",
    node("div", {}, node("effect", {}, node("mask")), node("svg", {}, node("mask", {}, node("path")))),
    "<div><svg><mask><path></path></mask></svg></div>",
  ],
])("%s are written", (_what, child, markup) => {
  expect(serializeHtml(node("html", {}, child))).toBe(markup)
})
