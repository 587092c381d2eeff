import { expect, test } from "vitest"
import { makeInerts } from "../../runtime/host/inert"
import * as host from "../../runtime/host/renderer"
import type { SceneNode } from "../../runtime/scene/node"
import { MAKE_INERTS } from "../../shared/source/tags"
import { fillIn } from "../compiler/source/script"
import { transform } from "../compiler/source/transform"
import { attributeText, EXACT, literalText } from "./literal"
import { elementText } from "./markup"
import { SourceTree } from "./source/tree"

test.each([
  [[0.125], "0.13"],
  [[-0.125], "-0.12"],
  [[1.5, 0], "2"],
  [[0.1 + 0.2, EXACT], "0.30000000000000004"],
  [[1e300], "1e+300"],
  [[Number.NaN], "NaN"],
  [[[1.005, undefined, null, "a\n"]], '[1, undefined, null, "a\\n"]'],
  [[{ a: 1, "b-c": { d: false }, e: undefined, $: {} }], '{ a: 1, "b-c": { d: false }, $: {} }'],
] as const)("%j is written %s", ([value, places]: readonly [unknown, (number | typeof EXACT)?], text) => {
  expect(literalText(value, places)).toBe(text)
})

test("a share has the decimal of its percents, and a place is as near as anybody sees", () => {
  expect(attributeText("cropLeft", 0.1234)).toBe("cropLeft={0.123}")
  expect(attributeText("x", 12.3456)).toBe("x={12.35}")
})

test.each([
  ["Blue", '"Blue">Blue<'],
  ["34° – 日本 👍", '"34° – 日本 👍">34° – 日本 👍<'],
  ['a "quoted" word', '{"a \\"quoted\\" word"}>a "quoted" word<'],
  ["Tom & Jerry &amp; co", undefined],
  ["C:\\new\\table", undefined],
  ["  two\nlines\r\n  and a\ttab", undefined],
  ["two  blanks and a hard\u00a0one", undefined],
  ["{now} </text> <b>", undefined],
  ["half a pair \ud83d", undefined],
  ["$`y` // z", undefined],
])("the project reads %j as it was written", (value, written) => {
  const markup = elementText("text", { value, hidden: true, no: false, rate: 0.42857 }, value)
  if (written)
    expect(markup).toBe(`<text value=${written.split(">")[0]} hidden rate={0.43}>${written.split(">")[1]}/text>`)
  expect(rendered(markup)).toEqual({ props: { value, hidden: true, rate: 0.43 }, text: value })
})

/** Compiles one element as the app does, and runs it. */
function rendered(markup: string) {
  const { code, values } = transform(new SourceTree(`const made = ${markup}`, "text.tsx"), "text.tsx", "text.tsx")
  const run = new Function("require", MAKE_INERTS, `${fillIn(code, [values])}; return made`)
  const { props, children }: SceneNode = run(() => host, makeInerts)
  return {
    props: Object.fromEntries(Object.entries(props).filter(([name]) => !name.startsWith("__"))),
    text: children.map(({ text }) => text).join(""),
  }
}
