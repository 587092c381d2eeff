/*
 * Checks how elements are named and how copied source gets new ids. Nodes built by `node` go to
 * `displayName` and `partLabel`, while snippets go through `reIds`, whose map leads from each old
 * id to its new one. New ids can't be known beforehand, so the expected text is put together from
 * that map.
 */
import { expect, test } from "vitest"
import { cutParts } from "../../../runtime/scene/node"
import { mount, node } from "../../../runtime/scene/test-tree"
import { reIds } from "./element-ids"
import { displayName, partLabel } from "./names"

test.each([
  [node("rect", { name: "Card", src: "a.png" }), "Card"],
  [node("video", { src: "workspace:takes/a.mp4" }), "a.mp4"],
  [
    node("text", {}, "  Two \n lines   and blanks that go on for long "),
    "Two lines \u00a0\u00a0and blanks that go on for lo",
  ],
  [node("text"), "Text"],
  [node("adjustmentLayer"), "Adjustment layer"],
])("an element is called by what is known of it (%#)", (element, name) => {
  expect(displayName(element)).toBe(name)
})

test("a part of a cut clip is called by its range", () => {
  // The first range can't be read and yields no part, so the only label comes from the second:
  // 1.567 rounds to "1.57" and 2.9 is padded to "2.90".
  const clip = node("video", { name: "Talk", keep: [["?"], [1.567, 2.9]] })
  mount(node("stage", {}, node("scene", {}, clip)))
  const [part] = cutParts(clip)
  expect([displayName(part!), partLabel(part!)]).toEqual(["Talk 1.57-2.90", "1.57-2.90"])
})

test("copies get ids of their own, and name each other by them", () => {
  // An id in braces is no quoted text, and "other" names nothing among the copies, so both stay.
  const { snippets, map } = reIds(['<video id="a" />', '<captions id={b} follow="a" syncTo="other" />'])
  const id = map.get("a")
  expect(id).toMatch(/^[a-z0-9]{6}$/)
  expect(snippets).toEqual([`<video id="${id}" />`, `<captions id={b} follow="${id}" syncTo="other" />`])
})

test("a page goes by its ids, so a copy keeps those, but has its own outside of it", () => {
  const page = [
    "  <style>{`#card { color: red }`}</style>",
    '  <Show when><div id="card">It\'s id="card"</div></Show>',
    '  <svg><mask id="m" /><use href="#m" /></svg>',
    '  <video id="v" />',
  ].join("\n")
  const { snippets, map } = reIds([`<html id="card">\n${page}\n  <animation id="fade" />\n</html>`])
  // The inner `card`, `m` and `v` get no entry, though the first one shares its id with the `html`
  // element.
  expect([...map.keys()]).toEqual(["card", "fade"])
  expect(snippets).toEqual([
    `<html id="${map.get("card")}">\n${page}\n  <animation id="${map.get("fade")}" />\n</html>`,
  ])
})
