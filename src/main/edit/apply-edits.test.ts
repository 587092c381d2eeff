/*
 * Runs `applyEdits` on real files in a fresh temporary project and compares what it returns, what
 * it throws and what is left on disk. Tests lay out sources with `write` and `film`, hand over a
 * batch built largely with `set`, then read the files back as exact text. Between them they pin
 * down which edits fall together: a single edit, a file with those linked to it, or the whole
 * batch.
 */
import { writeFileSync } from "node:fs"
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import type { Edit, Props } from "../../shared/source/edits"
import { applyEdits } from "./apply-edits"

let root: string
let dir: string
beforeEach(async () => {
  // The project is a folder inside the temporary one, so that a test can also put files outside
  // the project and still have them removed afterwards.
  root = await mkdtemp(join(tmpdir(), "pelmor-batch-"))
  dir = join(root, "film")
  await mkdir(dir)
})
afterEach(() => rm(root, { recursive: true }))

const write = (name: string, text: string | Buffer) => writeFile(join(dir, name), text)
const read = (name: string) => readFile(join(dir, name), "utf8")
/**
 * Each line is indented by two spaces and the closing tag ends with a newline. Expected texts are
 * built the same way, so a stray blank in an edit fails the comparison.
 */
const film = (...lines: string[]) => `<stage id="film">\n${lines.map((line) => `  ${line}\n`).join("")}</stage>\n`
const set = (source: string, props: Props, more?: Partial<Edit>) => ({ kind: "set", source, props, ...more }) as Edit

test("an empty batch, and one that takes back its own change, write nothing", async () => {
  await write("index.tsx", film('<rect id="a" x={1} />'))
  const written: string[] = []
  const onWrite = (path: string) => written.push(path)
  const nothing = { skipped: [], inserted: [], ids: {}, files: [] }
  expect(await applyEdits(dir, [], { onWrite })).toEqual(nothing)
  // The second edit puts x back to 1, which leaves the text as it was read: the file is neither
  // listed nor reported to `onWrite`.
  expect(await applyEdits(dir, [set("index.tsx:a", { x: 2 }), set("index.tsx:a", { x: 1 })], { onWrite })).toEqual(
    nothing,
  )
  expect(written).toEqual([])
})

test("when one file of a batch can't be written, all stay as they were", async () => {
  // The name leaves no room for that of the next text beside it.
  const long = `${"long".repeat(62)}.tsx`
  // The move changes both of these files, and the keyed edit adds a write beside the source, so
  // the failure comes in the midst of several writes.
  const [one, other] = [film('<rect id="a" />', '<rect id="b" />'), film('<group id="g" />')]
  await write("index.tsx", one)
  await write(long, other)
  const heard: (string | null)[] = []
  const batch: Edit[] = [
    { kind: "move", source: "index.tsx:a", parent: `${long}:g` },
    set("index.tsx:b", { end: 3 }, { keyed: true }),
  ]
  const failing = applyEdits(dir, batch, {
    onWrite: () => heard.push("written"),
    expect: (_path, text) => heard.push(text),
  })
  await expect(failing).rejects.toMatchObject({ code: "ENAMETOOLONG" })
  expect([await read("index.tsx"), await read(long)]).toEqual([one, other])
  // The folder for what is kept beside the source may stay behind, but it holds no file, nor is
  // any half-written text left over.
  expect((await readdir(dir, { recursive: true })).sort()).toEqual([".pelmor", "index.tsx", long])
  // `expect` hears a text before it lands, so the one that fails is heard too. Then the old texts
  // are put back, last file first. "written" is missing because `onWrite` waits until all files
  // are saved.
  expect(heard).toEqual([film('<rect id="b" />'), expect.stringContaining('<rect id="a" />'), other, one])
})

test("a batch that belongs together is written only as a whole", async () => {
  await write("index.tsx", film('<rect id="a" />'))
  const batch = [
    set("index.tsx:a", { x: 1 }),
    set("index.tsx:b", { end: 3 }, { keyed: true }),
    set("index.tsx:gone", {}),
  ]
  const result = await applyEdits(dir, batch, { isWhole: true })
  expect(result).toEqual({ skipped: ["index.tsx:gone"], inserted: [], ids: {}, files: [] })
  // The result is returned before anything is saved, so neither the possible change to `a` nor the
  // folder for the keyed edit appears.
  expect([await readdir(dir), await read("index.tsx")]).toEqual([["index.tsx"], film('<rect id="a" />')])
})

test("an edit that fails takes back all of its file, and of the files linked to it", async () => {
  const index = film('<rect id="a" />', '<rect id="b" />')
  await write("index.tsx", index)
  await write("linked.tsx", film('<group id="g" />', '<rect id="c" />'))
  await write("other.tsx", film('<rect id="d" />'))
  // The move ties index.tsx to linked.tsx, so the function that can't be written as a prop costs
  // both files their edits. No edit ties other.tsx to them, and it is still written.
  const { skipped, files, inserted, ids } = await applyEdits(dir, [
    set("index.tsx:b", { x: 1 }),
    { kind: "insert", parent: "linked.tsx:g", tag: "rect", source: "pending:r" },
    { kind: "move", source: "index.tsx:a", parent: "linked.tsx:g" },
    set("other.tsx:d", { x: 1 }),
    set("linked.tsx:c", { onClick: () => {} }),
    set("index.tsx:b", { x: 2 }),
  ])
  // The edit that failed comes first, then the earlier ones it took along, in batch order.
  // `index.tsx:b` is named twice: its first edit was undone, its last came after the file had been
  // given up.
  expect(skipped).toEqual([
    "linked.tsx:c (Cannot write function into source)",
    "index.tsx:b (discarded with its file)",
    "linked.tsx:g (insert) (discarded with its file)",
    "index.tsx:a (discarded with its file)",
    "index.tsx:b (file not editable)",
  ])
  expect({ files, inserted, ids }).toEqual({ files: ["other.tsx"], inserted: [], ids: {} })
  expect(await read("index.tsx")).toBe(index)
})

// In the second case every tag is closed, but the text ends up with two stages side by side, which
// is no single expression.
test.each([
  ["does not parse", "<rect>"],
  ["closes its parent", "</stage><stage>"],
])("markup that %s discards its file alone", async (_name, jsx) => {
  for (const name of ["index.tsx", "other.tsx"]) await write(name, film('<rect id="a" />'))
  const { skipped, files } = await applyEdits(dir, [
    set("index.tsx:a", { x: 1 }),
    set("other.tsx:a", { x: 1 }),
    { kind: "insert", parent: "index.tsx:film", jsx: `<rect id="b" />${jsx}` },
  ])
  expect(files).toEqual(["other.tsx"])
  expect(skipped).toEqual([
    expect.stringMatching(/^index\.tsx:a \(would leave index\.tsx unparseable: .+ \(\d+:\d+\)\)$/),
    expect.stringMatching(/^index\.tsx:film \(insert\) \(would leave index\.tsx unparseable: .+\)$/),
  ])
})

test("the timeline does not retime what the source computes", async () => {
  // This spread shows its keys, and `end` is not among them, so an `end` can still be added.
  // `{...timing}` tells nothing of what it holds.
  const sized = '<rect id="c" {...{ width: 9 }} />'
  const text = film('<rect id="a" start={later} end={3} />', '<rect id="b" {...timing} />', sized)
  await write("index.tsx", text)
  // The plain edit in front shows that a refused retiming rejects the whole batch instead of being
  // skipped: x is not written either.
  const retime = (source: string, props: Props) =>
    applyEdits(dir, [set("index.tsx:a", { x: 1 }), set(source, props, { timing: true })])
  const refusal = (prop: string, from: string) =>
    `\`${prop}\` on this <rect> comes from ${from}, so the timeline cannot retime it. Change the expression in the source.`
  await expect(retime("index.tsx:a", { start: 2 })).rejects.toThrow(refusal("start", "later"))
  await expect(retime("index.tsx:b", { end: 2 })).rejects.toThrow(refusal("end", "a spread"))
  expect(await read("index.tsx")).toBe(text)
  // `a` passes here although its `start` is computed, since only the prop being changed has to be
  // a plain value.
  for (const source of ["index.tsx:a", "index.tsx:c"]) {
    expect(await retime(source, { end: 2 })).toMatchObject({ skipped: [], files: ["index.tsx"] })
  }
})

test("numbers count what was in the file before the batch", async () => {
  await write(
    "index.tsx",
    film("<rect x={1} />", "<rect id={one} />", "<rect />", "<rect id={two} />", "<rect id={three} />"),
  )
  const { skipped, ids } = await applyEdits(dir, [
    { kind: "insert", parent: "index.tsx:film", before: "index.tsx:@0", jsx: "<group><rect /></group>" },
    { kind: "remove", source: "index.tsx:@1#first" },
    set("index.tsx:@0", { y: 2 }),
    { kind: "remove", source: "index.tsx:@3" },
    { kind: "remove", source: "index.tsx:@9" },
  ])
  expect(skipped).toEqual(["index.tsx:@9"])
  // An element known by number gets an id written into the source once it is edited, and `ids`
  // leads from the old address to the new one.
  const id = ids["index.tsx:@0"]!.slice("index.tsx:".length)
  expect(id).toMatch(/^[0-9a-z]{6}$/)
  expect((await read("index.tsx")).replace(/<group id="\w+">/, "<group>")).toBe(
    film("<group><rect /></group>", `<rect x={1} id="${id}" y={2} />`, "<rect />", "<rect id={three} />"),
  )
})

test("new elements are indented as those around them, not as a shader in the file", async () => {
  // The shader has more lines indented by four than the markup has lines in all, so a step guessed
  // from the whole file would come out wrong.
  const shader = "`\nfn main() {\n    if (a) {\n        b();\n    }\n}\nfn more() {\n    c();\n}`"
  const source = (scene: string) => `const code = ${shader};\n${film(scene)}`
  await write("index.tsx", source('<scene id="main" />'))
  await applyEdits(dir, [{ kind: "insert", parent: "index.tsx:main", tag: "rect", props: { id: "a" } }])
  expect(await read("index.tsx")).toBe(source('<scene id="main">\n    <rect id="a" />\n  </scene>'))

  const project = (scene: string) =>
    `function Film() {\n  return (\n    <stage>\n      ${scene}\n    </stage>\n  )\n}\n`
  await write("index.tsx", project('<scene id="main" />'))
  await applyEdits(dir, [{ kind: "insert", parent: "index.tsx:main", tag: "rect", props: { id: "a" } }])
  expect(await read("index.tsx")).toBe(project('<scene id="main">\n        <rect id="a" />\n      </scene>'))
})

test("only scripts of the project that can be read and written whole are edited", async () => {
  await mkdir(join(root, "out"))
  await symlink(join(root, "out"), join(dir, "linked"))
  const text = film('<rect id="a" />')
  // The replacement turns `../index.tsx` into a path just above the project, where that address
  // would lead. The file does exist, so "no such file" below comes from its place.
  for (const path of ["../index.tsx", "out/index.tsx", "notes.md", "half.tsx"])
    await writeFile(join(root, path.replace("..", "out/..")), text)
  // Cutting five characters leaves `</st` at the end, which does not parse.
  await write("half.tsx", text.slice(0, -5))
  await write("notes.md", text)
  // The single byte for é is not valid UTF-8, so writing the file back as decoded text would
  // change it.
  await write("latin.tsx", Buffer.from(`${text}// \u00e9`, "latin1"))
  const edit = async (source: string) => (await applyEdits(dir, [set(source, { x: 1 })])).skipped[0]
  expect(await edit("../index.tsx:a")).toBe("../index.tsx:a (no such file)")
  expect(await edit("linked/index.tsx:a")).toBe("linked/index.tsx:a (no such file)")
  expect(await edit("notes.md:a")).toBe("notes.md:a (no such file)")
  expect(await edit("half.tsx:a")).toBe("half.tsx:a (file not editable)")
  expect(await edit("latin.tsx:a")).toBe("latin.tsx:a (file not editable)")
  expect(await edit("index.tsx")).toBe("index.tsx (not an element address)")
})

test("a file that changes under every attempt stays as the others left it", async () => {
  await write("index.tsx", film('<rect id="a" />'))
  let saves = 0
  // The save happens between the read and the write of each attempt, and synchronously, as nothing
  // waits for `expect`. The counter makes every text new: with the same text twice, the next
  // attempt would find the file as it had read it and succeed.
  const save = () => writeFileSync(join(dir, "index.tsx"), film('<rect id="a" />', `<rect id="theirs${++saves}" />`))
  const busy = applyEdits(dir, [set("index.tsx:a", { x: 1 })], { expect: save })
  await expect(busy).rejects.toThrow("index.tsx changed on disk")
  expect(await read("index.tsx")).toContain(`theirs${saves}`)
})
