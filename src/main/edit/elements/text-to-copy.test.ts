import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { serializeElements } from "../read-source"

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-copy-"))
})
afterEach(() => rm(dir, { recursive: true }))

async function copyOf(scene: string, before = "") {
  await writeFile(join(dir, "index.tsx"), `${before}\nexport default () => (\n  <scene id="main">${scene}</scene>\n)\n`)
  const [copied] = await serializeElements(dir, ["index.tsx:main"])
  return copied?.error ?? copied!.jsx!.replace(/^<scene id="main">|<\/scene>$/g, "")
}

test("a copy has what constants hold, and keeps the ids that components show", async () => {
  await writeFile(
    join(dir, "box.tsx"),
    "export const Box = ({ id }) => <group id={id}><rect id={id + '-in'} /></group>\n",
  )
  const copy = await copyOf(
    `
    <Name id="Ann" />
    <Box id="box" />
    <video id="clip" keep={CUT} />
    {logo}
  `,
    `import { Box } from "./box"
const CUT = [[0, 1], [2, 3]] as const
const mark = <rect id="dot" />
const logo = (
  <group id="logo">
    {mark}
  </group>
)
const Name = (props) => <text id={props.id}>{props.id}</text>`,
  )
  expect(copy).toBe(`
  <Name id={"Ann"} />
  <Box id="box" />
  <video id="clip" keep={[[0, 1], [2, 3]]} />
  <group id="logo">
    <rect id="dot" />
  </group>
`)
})

const LOGO = `const logo = <image id="logo" />`
test.each([
  [
    "a list",
    `const marks = [<marker id="a" />, <marker id="b" />]`,
    "{marks}",
    `{[<marker id="a" />, <marker id="b" />]}`,
  ],
  ["one of a list", `const all = [<rect id="a" />]`, "{all[0]}", `{[<rect id="a" />][0]}`],
  ["one of a record", `const all = { a: <rect /> }`, "{all.a}", "{({ a: <rect /> }).a}"],
  ["what a loop made", `const dots = [1, 2].map(() => <rect />)`, "{dots}", "{[1, 2].map(() => <rect />)}"],
  ["a condition", LOGO, "{true && logo}", `{true && <image id="logo" />}`],
  ["a choice", LOGO, "{on ? logo : null}", `{on ? <image id="logo" /> : null}`],
  ["a list that names others", `${LOGO}\nconst all = [logo]`, "{all}", `{[<image id="logo" />]}`],
  [
    "a value for a component",
    LOGO,
    "<Show when={on} fallback={logo} />",
    `<Show when={on} fallback={<image id="logo" />} />`,
  ],
  ["what a component returns", `${LOGO}\nconst Brand = () => logo`, "<Brand />", `<image id="logo" />`],
  [
    "what a component holds",
    `${LOGO}\nfunction Brand() { return <group>{logo}</group> }`,
    "{on && <Brand />}",
    `{on && <group><image id="logo" /></group>}`,
  ],
  ["a function that draws anew", "const logo = () => <image />", "{logo()}", "{logo()}"],
  [
    "a list of numbers",
    "const at = [1, 2]",
    "{at.map((time) => <marker time={time} />)}",
    "{at.map((time) => <marker time={time} />)}",
  ],
  ["a name of its own", LOGO, "{all.map((logo) => <text>{logo}</text>)}", "{all.map((logo) => <text>{logo}</text>)}"],
])("a copy takes nothing from the first one: %s", async (_what, before, scene, copy) => {
  // biome-ignore format: short
  expect(await copyOf(scene, before)).toBe(copy)
})

test("what can't be written out for a copy says what to change", async () => {
  const brand = `${LOGO}\nconst Brand = (props) => <group x={props.x}>{logo}</group>`
  expect(await copyOf("<Brand x={1} />", brand)).toBe(
    "`Brand` draws `logo`, which stands outside of it and so is there only once: write it inside",
  )
})
