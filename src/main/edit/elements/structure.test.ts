import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import type { Edit } from "../../../shared/source/edits"
import { applyEdits } from "../apply-edits"
import { parseFile } from "../source/parse"

vi.mock("../source/parse", async (load) => {
  const parse = await load<typeof import("../source/parse")>()
  return { parseFile: vi.fn(parse.parseFile) }
})

const FILM = `import { Show } from "solid-js"
import { ink } from "./theme"

const place = { x: 4 }
const badge = <rect id="badge" />

function Title(props: { words: string; size?: number }) {
  return (
    <group id="title">
      <text id="words" color={ink} size={9} {...props}>{props.words as string}</text>
    </group>
  )
}

export default () => (
  <stage id="stage">
    <scene id="main">
      <Title words="Hello" size={8} />
      {on && <rect id="late" />}
      {on ? <rect id="day" /> : <rect id="night" />}
      <Show when={on}>
        <rect id="first" />
        <rect id="second" x={1} {...place} />
      </Show>
      <group id="box">
        {badge}
        <animation id="in" type="fade" />
        {names.map((name) => <text id={name} />)}
      </group>
      {on && (
        <group id="pair">
          <rect id="left" />
          <rect id="right" />
        </group>
      )}
    </scene>
  </stage>
)
`

const THEIRS = `import { ink } from "./theme"
export const Card = () => <group id="card" />
export const Frame = (props) => <group id="frame">{props.children}</group>
`

/** Edits a film; gives the lines that left it and those that came, and why edits were refused. */
async function edited(film: string, edits: Edit[]) {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-shape-"))
  await writeFile(join(dir, "index.tsx"), film)
  await writeFile(join(dir, "card.tsx"), THEIRS)
  const { skipped, replaced } = await applyEdits(dir, edits)
  const texts = [await readFile(join(dir, "index.tsx"), "utf8"), await readFile(join(dir, "card.tsx"), "utf8")]
  await rm(dir, { recursive: true })
  const [before, after] = [film + THEIRS, texts.join("")].map((text) => text.split("\n"))
  const gone = before!.filter((line) => !after!.includes(line)).map((line) => `-${line}`)
  const come = after!.filter((line) => !before!.includes(line)).map((line) => `+${line}`)
  return {
    lines: [...gone, ...come],
    replaced: replaced?.map(({ prop, from }) => `${prop}: ${from}`) ?? [],
    reasons: skipped.map((entry) => entry.replace(/^.*? \((?!insert)/, "(")),
  }
}

const at = (id: string) => `index.tsx:${id}`
const remove = (id: string): Edit => ({ kind: "remove", source: at(id) })
const set = (id: string, props: object): Edit => ({ kind: "set", source: at(id), props: { ...props } })
const unwrap = (id: string): Edit => ({ kind: "unwrap", source: at(id) })
const move = (id: string, after: string, parent = "main"): Edit => ({
  kind: "move",
  source: at(id),
  parent: at(parent),
  after: at(after),
})
const add = (after: string, id: string): Edit => ({
  kind: "insert",
  parent: at("main"),
  after: at(after),
  tag: "rect",
  props: { id },
})
const paste = (jsx: string): Edit => ({ kind: "insert", parent: at("main"), jsx })

test.each<[what: string, edits: Edit[], lines: string[], reasons?: string[]]>([
  [
    "what a condition shows goes with it, or leaves the other choice",
    [remove("late"), remove("day")],
    [
      '-      {on && <rect id="late" />}',
      '-      {on ? <rect id="day" /> : <rect id="night" />}',
      '+      {on ? null : <rect id="night" />}',
    ],
  ],
  [
    "what code holds leaves nothing to draw, and a component goes by its use",
    [remove("badge"), remove("words"), remove("title")],
    ['-const badge = <rect id="badge" />', '-      <Title words="Hello" size={8} />', "+const badge = null"],
  ],
  [
    "elements in a <Show> have neighbours there, those of a condition beside it",
    [add("first", "new1"), add("late", "new2")],
    ['+      <rect id="new2" />', '+        <rect id="new1" />'],
  ],
  [
    "a condition moves along",
    [move("late", "second")],
    ['-      {on && <rect id="late" />}', '+        {on && <rect id="late" />}'],
  ],
  [
    "what a component draws moves and is grouped by its use",
    [move("title", "box"), { kind: "wrap", sources: [at("title"), at("box")], tag: "group", props: { id: "both" } }],
    [
      '-      <Title words="Hello" size={8} />',
      '-      <group id="box">',
      "-        {badge}",
      '-        <animation id="in" type="fade" />',
      "-        {names.map((name) => <text id={name} />)}",
      '+      <group id="both">',
      '+        <group id="box">',
      "+          {badge}",
      '+          <animation id="in" type="fade" />',
      "+          {names.map((name) => <text id={name} />)}",
      '+        <Title words="Hello" size={8} />',
    ],
  ],
  [
    "what is new stands beside the component that draws its neighbour",
    [
      add("title", "new1"),
      { kind: "insert", parent: at("main"), before: at("title"), tag: "rect", props: { id: "new2" } },
    ],
    ['+      <rect id="new2" />', '+      <rect id="new1" />'],
  ],
  [
    "markup stays where its names are",
    [
      move("words", "late"),
      { kind: "move", source: at("box"), parent: "card.tsx:card" },
      paste("<text x={Math.max(size, 3) as Size}>{props.words}</text>"),
    ],
    [],
    [
      "(it uses `props`, which the source doesn't have where it would go)",
      "(it uses `badge`, which the source doesn't have where it would go)",
      "(it uses `size`, `props`, which the source doesn't have where it would go)",
    ],
  ],
  [
    "a prop that a spread gives anew is not written for nothing",
    [set("second", { x: 3 }), set("words", { size: 3 }), set("second", { y: 3 }), set("words", { color: "red" })],
    [
      '-      <text id="words" color={ink} size={9} {...props}>{props.words as string}</text>',
      '-        <rect id="second" x={1} {...place} />',
      '+      <text id="words" color="red" size={9} {...props}>{props.words as string}</text>',
      '+        <rect id="second" x={1} {...place} y={3} />',
    ],
    [
      "(`x` is given again by {...place} behind it: change it there)",
      "(`size` is given again by {...props} behind it: change it there)",
    ],
  ],
  [
    "all that a container draws stays when it goes",
    [unwrap("box"), unwrap("pair")],
    [
      '-      <group id="box">',
      "-        {badge}",
      '-        <animation id="in" type="fade" />',
      "-        {names.map((name) => <text id={name} />)}",
      "-      </group>",
      '-        <group id="pair">',
      "-        </group>",
      "+      {badge}",
      "+      {names.map((name) => <text id={name} />)}",
      "+        <>",
      "+        </>",
    ],
  ],
])("%s", async (_what, edits, lines, reasons = []) => {
  expect(await edited(FILM, edits)).toMatchObject({ lines, reasons })
})

const COMPONENTS = `import { Frame } from "./card"
import { Ticker } from "./ticker"

const fade = <animation id="fade" type="fade" />
const Fade = () => <animation id="soft" type="fade" />
const Chrome = () => <rect id="chrome" />
const Price = () => \`$${"{"}price}\`

function Card(props: { x: number; words: string; children?: unknown }) {
  return (
    <group id="card" x={props.x} y={top}>
      <text id="words">{props.words}</text>
      <text id="more">{props.children}</text>
    </group>
  )
}

export default () => (
  <stage id="stage">
    <scene id="main">
      <Card x={100} words="One">More</Card>
      <Frame>
        <video id="talk" />
      </Frame>
      <group id="box">
        <rect id="inside" />
        <Fade />
        {fade}
      </group>
      <text id="title">
        Only <Price />
        <Chrome />
      </text>
    </scene>
  </stage>
)
`

const say = (id: string, text: string): Edit => ({ kind: "set", source: at(id), text })

test.each<[what: string, edits: Edit[], lines: string[], replaced?: string[]]>([
  [
    "what a component passes on changes where it is given",
    [set("card", { x: 140 }), say("words", "Two"), say("more", "Less")],
    ['-      <Card x={100} words="One">More</Card>', '+      <Card x={140} words="Two">Less</Card>'],
  ],
  [
    "what else is computed is written out, and told",
    [set("card", { y: 5 }), say("title", "Free")],
    [
      '-    <group id="card" x={props.x} y={top}>',
      '-      <text id="title">',
      "-        Only <Price />",
      '+    <group id="card" x={props.x} y={5}>',
      '+      <text id="title">Free',
    ],
    ["y: top", "text: <Price />"],
  ],
  [
    "beside a child of a component there is room in its markup",
    [{ kind: "insert", parent: "card.tsx:frame", after: at("talk"), tag: "video", props: { id: "rest" } }],
    ['+        <video id="rest" />'],
  ],
  [
    "the look of a group goes with it, whoever draws it",
    [unwrap("box")],
    ['-      <group id="box">', '-        <rect id="inside" />', "-        <Fade />", "-        {fade}", "-      </group>", '+      <rect id="inside" />'], // biome-ignore format: short
  ],
])("%s", async (_what, edits, lines, replaced = []) => {
  const { reasons, ...found } = await edited(COMPONENTS, edits)
  expect(reasons).toEqual([])
  expect(found).toEqual({ lines, replaced })
})

test("a shape that clips a group goes with it, and doesn't clip what is around it", async () => {
  const film = `<stage id="s">
<scene id="main">
<group id="box">
<rect id="round" clipPath />
<rect id="plain" clipPath={false} />
</group>
</scene>
</stage>
`
  const { lines } = await edited(film, [unwrap("box")])
  expect(lines).toEqual(['-<group id="box">', '-<rect id="round" clipPath />', "-</group>"])
})

test("however many edits a batch has, its file is read a few times", async () => {
  const numbers = Array.from({ length: 40 }, (_, n) => n)
  const clips = numbers.map(
    (n) => `<group id="g${n}"><rect id="r${n}" /></group>\n<video id="v${n}" keep={[[0, 9]]} />`,
  )
  const film = `<stage id="s">\n<scene id="main">\n${clips.join("\n")}\n</scene>\n</stage>\n`
  const chain = (n: number): Edit => ({
    kind: "insert",
    parent: at("main"),
    after: n > 0 ? `pending:${n - 1}` : at("g0"),
    jsx: "<rect />",
    source: `pending:${n}`,
  })
  const batches: Edit[][] = [
    numbers.map(chain),
    numbers.flatMap((n) => [remove(`v${n}`), add(`g${n}`, `new${n}`)]),
    numbers.flatMap((n) => [set(`r${n}`, { x: n }), unwrap(`g${n}`)]),
    numbers.flatMap((n): Edit[] => [{ kind: "keep", source: at(`v${n}`), keep: [[1, 2]] }, set(`r${n}`, { x: n })]),
  ]
  for (const batch of batches) {
    vi.mocked(parseFile).mockClear()
    const { lines, reasons } = await edited(film, batch)
    expect(reasons).toEqual([])
    expect(lines.length).toBeGreaterThanOrEqual(40)
    expect(vi.mocked(parseFile).mock.calls.filter(([text]) => text.length >= film.length / 2).length).toBeLessThan(4)
  }
})

test("words are alone on their line again once what was put behind them is gone", async () => {
  const film = FILM.replace('<rect id="badge" />', '<text id="badge">Hi there\n  <animation id="pop" />\n</text>')
  const { lines } = await edited(film, [remove("pop")])
  expect(lines.filter((line) => line.startsWith("+"))).toEqual(['+const badge = <text id="badge">Hi there</text>'])
})

test("a copied page keeps its ids, and what else has one of them can still be edited", async () => {
  const page = '<html id="card"><style>{"#late {}"}</style><p id="late" /></html>'
  const { lines, reasons } = await edited(FILM, [paste(page), paste(page), set("late", { size: 10 })])
  expect(reasons).toEqual([])
  const pages = lines.filter((line) => line.includes("<html"))
  expect(pages.map((line) => line.replace(/(<html id=")[^"]*/, "$1"))).toEqual(
    Array(2).fill(`+      ${page.replace("card", "")}`),
  )
  expect(new Set(pages).size).toBe(2)
  expect(lines.join()).toContain("size={10}")
})

test("loops and elements with computed ids pass others, as they stand and with what is known of them", async () => {
  const film = `const Card = (props) => <rect id={props.id} />

export default () => (
  <stage id="stage">
    <scene id="main">
      {/* Names */}
      {names.map((name) => (
        <text id={name} />
      ))}
      <rect id="a" />
      <rect id={\`b\`} />
      <For each={names}>{(name) => <rect id={name} />}</For>
      <rect id="c" /> <rect id={\`d\`} />
      <Card id={one} />
      <Card id={two} />
    </scene>
  </stage>
)
`
  const pass = (source: string, place: object): Edit => ({
    kind: "move",
    source: at(source),
    parent: at("main"),
    ...place,
    mayStay: true,
  })
  const lines = async (...edits: Edit[]) => {
    const dir = await mkdtemp(join(tmpdir(), "pelmor-shape-"))
    await writeFile(join(dir, "index.tsx"), film)
    expect((await applyEdits(dir, edits)).skipped).toEqual([])
    const text = await readFile(join(dir, "index.tsx"), "utf8")
    await rm(dir, { recursive: true })
    return text
  }
  const [names, a, b, loop, rest] = [
    /( +{names[\s\S]*?\)\)}\n)/,
    /( +<rect id="a".*\n)/,
    /( +<rect id={`b`}.*\n)/,
    /( +<For.*\n)/,
    /( +<rect id="c".*\n)/,
  ].map((line) => line.exec(film)![1]!)
  const reordered = (...order: string[]) => film.replace(names! + a! + b! + loop! + rest!, order.join(""))
  expect(await lines(pass("@1#x", { after: at("@3#x") }))).toBe(reordered(a!, b!, loop!, names!, rest!))
  // Each goes by the number that it had, wherever the others went.
  expect(await lines(pass("@3#x", { before: at("@1#x") }), pass("@2#b", { after: at("@3#x") }))).toBe(
    reordered(loop!, b!, names!, a!, rest!),
  )
  expect(await lines(pass("@4#d", { before: at("a") }), pass("a", { after: at("@1#x") }))).toBe(film)
  // Which of them draws it can't be told.
  expect(await lines(pass("@0#x", { before: at("a") }))).toBe(film)
})
