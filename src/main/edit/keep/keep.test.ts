/*
 * Runs `keep` edits and reads against a small `index.tsx` in a fresh temporary directory and
 * compares whole results, so a stray space or lost comment fails a test. Tests that edit write the
 * source, pass edits to `applyEdits`, and then read the file back. Refused edits show up in the
 * returned `skipped` list, not as exceptions. The last test covers the reading side, where
 * unreadable values come back as a `problem` or an `error`.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import type { Edit, KeepEdit } from "../../../shared/source/edits"
import { applyEdits } from "../apply-edits"
import { readCutClip, serializeElements } from "../read-source"

let dir: string
let file: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-keep-"))
  file = join(dir, "index.tsx")
})
afterEach(() => rm(dir, { recursive: true }))

const clip = (keep: string) => `<video id="talk" keep={${keep}} />\n`
/**
 * `keep` is `unknown` so that the tests can pass malformed pairs which the type would reject.
 */
const cut = (keep: unknown, notes?: string[]): Edit => ({
  kind: "keep",
  source: "index.tsx:talk",
  keep: keep as KeepEdit["keep"],
  notes,
})

// Each row holds a name, the list before, the wanted ranges and the list after. A one-line list
// without block comments is written anew, hence the tidied spacing in the first row. With commas
// in front, removing the line of `[0, 1]` would leave `[ , [2, 3]]`, which has two elements where
// one is wanted, so the list is rewritten with a line per range and keeps `// b`.
test.each([
  [
    "one line stays one",
    "[[0, 1],[2,3]]",
    [
      [0, 1],
      [2, 4],
    ],
    "[[0, 1], [2, 4]]",
  ],
  ["an empty list", "[]", [[0, 1]], "[[0, 1]]"],
  [
    "a fourth range needs lines",
    "[[0, 1]]",
    [
      [0, 1],
      [2, 3],
      [4, 5],
      [6, 7],
    ],
    "[\n  [0, 1],\n  [2, 3],\n  [4, 5],\n  [6, 7],\n]",
  ],
  [
    "comments in one line stay",
    "[[0, 1] /* a */, [2, 3] /* b */]",
    [
      [0, 1],
      [5, 6],
      [7, 8],
    ],
    "[[0, 1] /* a */, [5, 6], [7, 8] /* b */]",
  ],
  [
    "a last entry without a comma",
    "[\n    [0, 1]\n]",
    [
      [0, 1],
      [2, 3],
    ],
    "[\n    [0, 1],\n    [2, 3],\n]",
  ],
  [
    "before the first",
    "[\n  // a\n  [4, 5], // b\n]",
    [
      [0, 1],
      [4, 5],
    ],
    "[\n  // a\n  [0, 1],\n  [4, 5], // b\n]",
  ],
  [
    "several on a line",
    "[[0, 1], [2, 3],\n  [4, 5]]",
    [
      [0, 1],
      [4, 5],
    ],
    "[[0, 1],\n  [4, 5]]",
  ],
  ["commas in front", "[\n    [0, 1]\n  , [2, 3] // b\n]", [[2, 3]], "[\n    [2, 3], // b\n]"],
  ["nothing is kept", "[\n  [0, 1],\n]", [], "[\n]"],
])("%s", async (_name, before, keep, after) => {
  await writeFile(file, clip(before))
  expect((await applyEdits(dir, [cut(keep)])).skipped).toEqual([])
  expect(await readFile(file, "utf8")).toBe(clip(after))
})

/**
 * The rejected value is printed as JSON, which is why `NaN` appears as `null` in the rows below.
 */
const PAIRS = "keep needs [sourceIn, sourceOut] pairs of seconds with sourceOut after sourceIn"
const NO_LIST =
  "which is not a list in this file. Write keep={[[in, out], ...]} on the element, or as a const in the same file."

test.each([
  ["[]", [[3, 2]], `${PAIRS} (got [3,2])`],
  ["[]", [[-1, 2]], `${PAIRS} (got [-1,2])`],
  ["[]", [[1, Number.NaN]], `${PAIRS} (got [1,null])`],
  ["ranges()", [[1, 2]], `keep comes from {ranges()}, ${NO_LIST}`],
  [
    "[[0, end]]",
    [[1, 2]],
    "keep entry [0, end] is not a plain [in, out] pair of numbers, so it cannot be edited in place. Write each range as two numbers",
  ],
])("keep={%s} does not become %j, and the moves of the batch are not made either", async (written, keep, reason) => {
  const text = `<><rect id="next" />${clip(written)}</>`
  await writeFile(file, text)
  // The same edit stands on both sides of the failing one: the first is accepted and then
  // discarded with the file, the second is refused because the file has already failed.
  const next: Edit = { kind: "set", source: "index.tsx:next", props: { start: 1 } }
  expect((await applyEdits(dir, [next, cut(keep), next])).skipped).toEqual([
    `index.tsx:talk (${reason})`,
    "index.tsx:next (discarded with its file)",
    "index.tsx:next (file not editable)",
  ])
  expect(await readFile(file, "utf8")).toBe(text)
})

test("a list is found by its name, where the clip would find it", async () => {
  const source = (scope: string) => `const cut = [[0, 1]]
export default () => {
  ${scope}
  return <stage id="s"><audio id="talk" keep={cut} /></stage>
}
`
  // The inner `cut` shadows the outer one, and the list has to be found through `as const
  // satisfies`. Only its 3 may become 4.
  const near = "const cut = [[2, 3]] as const satisfies Cuts"
  await writeFile(file, source(near))
  await applyEdits(dir, [cut([[2, 4]])])
  expect(await readFile(file, "utf8")).toBe(source(near.replace("3", "4")))
  // A `let` in the nearer scope is refused, with no fallback to the outer `const` of that name.
  await writeFile(file, source("let cut = [[2, 3]]"))
  expect(await readCutClip(dir, "index.tsx:talk")).toMatchObject({
    keep: null,
    problem: `keep comes from {cut}, ${NO_LIST}`,
  })
})

test("a list that two clips go by changes for one of them alone", async () => {
  const source = (keep: string) => `const cut = [
  [0, 1], // hello
  [2, 3],
]
export default () => (
  <stage id="s">
    <video id="talk" keep={${keep}} />
    <video id="other" keep={cut} />
  </stage>
)
`
  // Both clips start with `keep={cut}`. The edited one gets its own copy, while the `const` and
  // the other clip must stay as they are.
  await writeFile(file, source("cut"))
  await applyEdits(dir, [cut([[0, 1], [2, 2.5]])]) // biome-ignore format: short
  const own = "[\n      [0, 1], // hello\n      [2, 2.5],\n    ]"
  // The copy keeps `// hello` and is indented from the line of its `<video>`: four spaces there,
  // so six for the ranges.
  expect(await readFile(file, "utf8")).toBe(source(own))
})

test("what the source says of a clip, and its text", async () => {
  await writeFile(
    file,
    `<stage id="film">
  <scene id="main">
    <video
      id="talk" src={"talk.mp4"} sourceIn="1:00" start={-2} end={later} playbackRate={2}
      keep={[[0, 1.5], [2, out]]}
    />
    <captions id="words" follow="talk" src="talk.json" />
    {clips.map((clip) => <video id="each" />)}
    <Title />
  </scene>
</stage>

const Title = () => <group id="title"><text id="name" /></group>
`,
  )
  // `"1:00"` is read as 60 seconds, and `end={later}` is absent because it is no literal. The
  // readable range is still returned beside the problem with the other.
  expect(await readCutClip(dir, "index.tsx:talk")).toEqual({
    tag: "video",
    src: "talk.mp4",
    keep: [[0, 1.5]],
    problem: "keep entry [2, out] is not a plain [in, out] pair of numbers",
    scene: "main",
    sourceIn: 60,
    start: -2,
    playbackRate: 2,
    captions: "talk.json",
  })
  expect(await readCutClip(dir, "index.tsx:each")).toMatchObject({
    keep: null,
    problem: "it is rendered by a loop; unroll the loop first",
  })
  expect(await readCutClip(dir, "index.tsx:none")).toEqual({ error: "no element has that id" })
  const asked = ["index.tsx:talk", "index.tsx:each", "other.tsx:a", "index.tsx:title", "index.tsx:name"]
  // Results follow the order asked, with failures in their places. The text of `talk` loses the
  // indentation of its surroundings, so attributes at six spaces come out at two.
  expect(await serializeElements(dir, asked)).toEqual([
    {
      source: "index.tsx:talk",
      jsx: `<video
  id="talk" src={"talk.mp4"} sourceIn="1:00" start={-2} end={later} playbackRate={2}
  keep={[[0, 1.5], [2, out]]}
/>`,
    },
    { source: "index.tsx:each", error: "loop" },
    { source: "other.tsx:a", error: "no such file" },
    { source: "index.tsx:title", jsx: '<group id="title"><text id="name" /></group>' },
    { source: "index.tsx:name", jsx: '<text id="name" />' },
  ])
})
