/*
 * Holds modules that changeSiblings has updated against whole builds of the same text. Two tables
 * give single edits, those it must take on and those it must answer with undefined. A long run of
 * random edits then carries one module from step to step, so that an error in places or addresses
 * can't hide behind a fresh build.
 */
import { expect, test } from "vitest"
import { SourceTree } from "../../edit/source/tree"
import { seeded } from "../../edit/test-random"
import { changeSiblings } from "./change-siblings"
import { type Module, transform } from "./transform"

const FILM = `import { useTicker } from "@pelmor/jsx"
const Card = () => <group id="card"><rect id="back" x={1} /><text id="words">One &amp; two</text></group>
export default () => {
  const { time } = useTicker()
  return <stage id="stage">
    <scene id="main" selected>
      <video id="a" src="a.mp4" start={0} end={2} />
      <text id="b" camera={1}>It's \\ here</text>
      {/* a note */}
      <rect id="c"><solidPaint id="d" color="red" /></rect>
      <rect id="e" x={time()}>{"a note"}</rect>
      <audio id="f" src="f.wav" />
      {[1, 2].map(() => <group id="g"><rect id="h" x={1} /></group>)}
      <svg id="i"><rect id="j" x={1} /></svg>
    </scene>
  </stage>
}
`

const compiled = (text: string) => transform(new SourceTree(text, "film.tsx"), "film.tsx", "film.tsx")

test.each([
  ["a value", "start={0}", "start={1.5}"],
  ["a value deep inside", `"red"`, `"it's \\\\ blue"`],
  ["a text", "It's", "'It''s &lt;"],
  ["a text around an element", `<rect id="c">`, `<rect id="c">Words`],
  ["an element that comes in", "{/* a note */}", `{/* a note */}<rect id="new" />`],
  ["an element that goes", `<text id="b" camera={1}>It's \\ here</text>`, ""],
  [
    "elements that change places",
    `<rect id="back" x={1} /><text id="words">One`,
    `<text id="words">Two</text><rect id="back" /><text id="more">One`,
  ],
  ["the editor's view of an element", "camera={1}", "expanded"],
  ["a component's element", "x={1} /><text", "x={2} /><text"],
  ["what follows the clock", "start={0}", "start={time()}"],
  ["what begins to follow it", "x={time()}", "x={time() * 2}"],
  ["nothing left of a text", `{"a note"}`, `{""}`],
  ["an element of a drawing", `id="j" x={1}`, `id="j" x={2}`],
])("of a source with %s changed, only that is read", (_what, from, to) => {
  let module: Module | undefined = compiled(FILM)
  // The replacement is a function, so a `$` in the new text would have no special meaning.
  const text = FILM.replace(from, () => to)
  // The next change builds upon the first.
  for (const next of [text, text.replace("f.wav", "another.wav")]) {
    // The second round needs the places of the first to be right: the audio stands behind most of
    // the edits, and is looked for where the updated module says it is.
    module = changeSiblings(module!, next, "film.tsx")
    const { map: _, ...expected } = compiled(next)
    expect(module).toMatchObject(expected)
  }
})

test.each([
  ["an id that another element has", `id="b"`, `id="f"`],
  ["a tag that became a text", `<audio id="f"`, `<rect id="new" /> audio id="f"`],
  ["an element without an id", "{/* a note */}", "<rect />"],
  ["an element in a loop", `id="h" x={1}`, `id="h" x={2}`],
  ["a tag that nothing closes", "{/* a note */}", "<group>"],
  ["the end of what holds it", "{/* a note */}", "</scene></stage>; <stage><scene>"],
  ["other code", "const { time }", "let { time }"],
])("a source with %s is read whole", (_what, from, to) => {
  // Undefined means that every stretch around the change was refused, from the narrowest on. With
  // `</scene></stage>` in it, a stretch put between the wrapping tags no longer parses, which
  // counts as a refusal and not as an error.
  expect(
    changeSiblings(
      compiled(FILM),
      FILM.replace(from, () => to),
      "film.tsx",
    ),
  ).toBeUndefined()
})

test("whatever comes and goes in whatever order, all elements have the addresses that a whole build gives them", () => {
  // Computed ids and loops are known by how many stand before them, and two siblings share the id
  // `j`. These are the cases in which an edit can touch the addresses of others; the six plain
  // texts at the end leave room for edits that don't.
  const siblings = [
    `<rect id={\`a\`} />`,
    `<text id="b">One</text>`,
    `<rect id={\`c\`}><solidPaint id="d" color="red" /></rect>`,
    `<rect id="e" x={[1, 2].map((x) => x * 2)[0]} />`,
    `<group id="f"><rect id="g" x={Math.random()} /></group>`,
    `<group id="h"><rect id={\`i\`} /><Card /></group>`,
    `<rect id="j" />`,
    `<Card id="j" />`,
    `{[1, 2].map((k) => <text id={\`k\${k}\`} />)}`,
    `{[1, 2].map(() => <text id="l" />)}`,
    ...["m", "n", "o", "p", "q", "r"].map((id) => `<text id="${id}" x={1} />`),
  ]
  const film = (chosen: readonly string[]) =>
    `const Card = () => <rect id="card" />\nexport default () => <scene id="main">\n${chosen.join("\n")}\n</scene>`
  const random = seeded(1)
  const below = (end: number) => Math.floor(random() * end)
  let quick = 0
  let chosen = siblings
  let module = compiled(film(chosen))
  for (let i = 0; i < 400; i++) {
    const rest = siblings.filter((sibling) => !chosen.includes(sibling))
    const coming = rest.slice(below(rest.length)).slice(0, below(3))
    // Takes out up to two siblings and puts up to two in at the same place. All are in the film at
    // first, so the first round can only take out. `rest` has only absent ones, so no sibling is
    // ever in twice.
    chosen = chosen.toSpliced(below(chosen.length), below(3), ...coming)
    const expected = compiled(film(chosen))
    const changed = changeSiblings(module, film(chosen), "film.tsx")
    if (changed) quick++
    if (changed) expect(changed.values).toEqual(expected.values)
    // A quick result is built upon further, and a whole build steps in only where there is none.
    module = changed ?? expected
  }
  // Undefined passes in the loop, so without this bound the test would also pass if no edit were
  // ever done the quick way.
  expect(quick).toBeGreaterThan(50)
})
