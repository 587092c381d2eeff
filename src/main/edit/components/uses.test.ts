/*
 * Runs batches of edits on small films written to disk, and checks both what is drawn afterwards
 * and what stands in the source and in `overrides.json`. `Film` keeps a temporary directory and
 * the world drawn from it: `open` writes the files and draws them, and `edit` applies a batch and
 * draws anew. The addresses that edits need are read from the drawn world, so they are best asked
 * for after the latest edit.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { createHost } from "../../../runtime/host/host"
import { mount } from "../../../runtime/host/mount"
import { World } from "../../../runtime/scene/world"
import { evaluate } from "../../../sandbox/evaluate"
import type { Edit } from "../../../shared/source/edits"
import { compileProject } from "../../compiler/compile"
import { applyEdits } from "../apply-edits"
import { serializeElements } from "../read-source"

/** A film on disk, as people see it: by the addresses that its drawn elements have. */
class Film {
  #world = new World()

  private constructor(readonly dir: string) {}

  /**
   * Removal of the directory is registered before anything is written to it, so a film that fails
   * to compile is cleared away too.
   */
  static async open(files: Record<string, string>): Promise<Film> {
    const film = new Film(await mkdtemp(join(tmpdir(), "pelmor-uses-")))
    onTestFinished(() => rm(film.dir, { recursive: true }))
    for (const [name, text] of Object.entries(files)) await writeFile(join(film.dir, name), text)
    await film.show()
    return film
  }

  /**
   * Throws when the files don't compile, so an edit that leaves broken source fails its test here.
   * Each call starts from a new world, and nothing drawn earlier is left in it.
   */
  async show(): Promise<void> {
    const { ok, code, error } = await compileProject(this.dir)
    if (!ok) throw new Error(error!)
    this.#world = new World()
    mount(evaluate(code!), createHost(this.#world))
  }

  /** What stands in the first scene, as words or as tags. */
  shown = () =>
    this.#world.scenes().map((scene) => [...scene.walk()].filter(({ tag }) => tag === "text").map((text) => text.textContent())) // biome-ignore format: short

  /** The address of the text that says this. */
  text(words: string): string {
    // The first match in drawing order wins, so words that stand twice in a film can't be told
    // apart here. Words that stand nowhere throw.
    return [...this.#world.root.walk()].find((node) => node.tag === "text" && node.textContent() === words)!.source!
  }

  /** The addresses of all drawings of these elements. */
  all = (...ids: string[]) =>
    [...this.#world.root.walk()].flatMap(({ id, source }) => (id && ids.includes(id) && source ? source : []))

  async edit(...edits: Edit[]): Promise<{ reasons: string[]; ids: Record<string, string> }> {
    const { skipped, ids } = await applyEdits(this.dir, edits)
    await this.show()
    // Each reason is cut to begin at its first bracket that doesn't open with "insert"; what comes
    // before is dropped.
    return { reasons: skipped.map((entry) => entry.replace(/^.*? \((?!insert)/, "(")), ids }
  }

  source = (name = "index.tsx") => readFile(join(this.dir, name), "utf8")

  async duplicate(address: string) {
    const [{ jsx, error } = {}] = await serializeElements(this.dir, [address])
    if (!jsx) throw new Error(error)
    const node = this.#world.bySource(address)!
    // Every id in the copy gets "-2", so `l1` becomes `l1-2` and the copy shares no id with its
    // original.
    const copy = jsx.replace(/ id="([^"]*)"/g, ' id="$1-2"')
    const parent = node.parent!.source!
    return this.edit({ kind: "insert", parent, after: address, jsx: copy, source: "pending:copy" })
  }
}

/**
 * Puts the scene's lines at six spaces whatever their indentation was, because one test compares a
 * whole file with the text built here.
 */
const film = (scene: string, components: string, ...imports: string[]) => ({
  "index.tsx": `${imports.join("\n")}
export default () => (
  <stage id="stage">
    <scene id="main">
${scene.trim().replace(/^\s*/gm, "      ")}
    </scene>
  </stage>
)
${components}`,
})

/**
 * Draws two outermost elements for each use, so one of them alone never stands for the use.
 * `second` and `x` may be left out, and the second text is then empty.
 */
const LINES = `
function Lines(props) {
  return (
    <>
      <text id="first" color="white">{props.first}</text>
      <text id="second" color="white" x={props.x}>{props.second}</text>
    </>
  )
}`
const TWO = film(
  `<group id="question"><Lines first="A" second="B" /></group>
   <group id="answer"><Lines first="C" second="D" /></group>`,
  LINES,
)
/**
 * The id comes from the use, so what is drawn is told apart by `l1` and `l2`, not by the place of
 * the use.
 */
const LOWER = '\nconst Lower = (props) => <text id={props.id} color="white">{props.title}</text>'
const THIRDS = film(`<Lower id="l1" title="A" />\n<Lower id="l2" title="B" />`, LOWER)

test("each use of a component is an element of its own, and what it was given is written there", async () => {
  const opened = await Film.open(TWO)
  // Two written texts are drawn twice each, and all four need different addresses.
  expect(new Set(["A", "B", "C", "D"].map((words) => opened.text(words))).size).toBe(4)
  const d = opened.text("D")
  const set = (source: string, props: object, text?: string): Edit => ({
    kind: "set",
    source,
    props: { ...props },
    text,
  })
  // `x` and `second` come from props, so both changes land on the second `<Lines>`. The colour
  // further down is fixed in the component, and goes to the overrides.
  expect(await opened.edit(set(d, { x: 5 }), set(d, {}, "E"))).toMatchObject({ reasons: [] })
  expect(await opened.source()).toContain(`<Lines first="C" second="E" x={5} />`)
  expect(opened.shown()).toEqual([["A", "B", "C", "E"]])
  // What the component says itself is kept for one of them alone.
  const { reasons } = await opened.edit(set(opened.text("E"), { color: "red" }), {
    kind: "remove",
    source: opened.text("A"),
  })
  expect(reasons).toEqual([expect.stringMatching(/one part of what <Lines> draws/)])
  expect(JSON.parse(await opened.source("overrides.json"))).toEqual({
    "index.tsx": { "second (Lines in answer)": { color: "red" } },
  })
  // A and B are all that the first use draws, so removing them in one batch takes out the use
  // itself; A alone was refused above.
  await opened.edit({ kind: "remove", source: opened.text("A") }, { kind: "remove", source: opened.text("B") })
  expect(opened.shown()).toEqual([["C", "E"]])
})

test("uses with ids are retyped, copied and deleted one by one", async () => {
  const opened = await Film.open(THIRDS)
  await opened.edit({ kind: "set", source: opened.text("B"), text: "C", keyed: true })
  expect(await opened.source()).toContain(`<Lower id="l2" title="C" />`)
  const { ids } = await opened.duplicate(opened.text("A"))
  expect(opened.shown()).toEqual([["A", "A", "C"]])
  await opened.edit({ kind: "set", source: ids["pending:copy"]!, text: "D", keyed: true })
  // The copy says "D" by now, so "A" finds the original only.
  await opened.edit({ kind: "remove", source: opened.text("A") })
  expect(opened.shown()).toEqual([["D", "C"]])
})

test("the only use of a component goes with all that it draws, and the next one draws again", async () => {
  const card = '\nconst Card = () => <group id="card"><text id="words">A</text></group>'
  const opened = await Film.open(film('<Card />\n<rect id="r" />', card))
  await opened.edit({ kind: "remove", source: "index.tsx:card" })
  // Just the use goes: the declaration of `Card` stays in the file.
  expect(await opened.source()).toBe(film('<rect id="r" />', card)["index.tsx"])
})

test("a scene in a file of its own is copied there, with the names that it needs", async () => {
  const main = `import { ink } from "./theme"
const size = 4
export const Main = () => (
  <scene id="other">
    <text id="words" color={ink} fontSize={size}>A</text>
  </scene>
)
`
  const index = `import { Main } from "./main"\nexport default () => <stage id="stage"><Main /></stage>\n`
  const opened = await Film.open({ "index.tsx": index, "main.tsx": main, "theme.ts": 'export const ink = "red"\n' })
  expect(await opened.duplicate("main.tsx:other")).toMatchObject({
    reasons: [],
    ids: { "pending:copy": "main.tsx:other-2" },
  })
  expect(opened.shown()).toEqual([["A"], ["A"]])
  // The copy goes beside its original in `main.tsx`, so the file that uses `Main` keeps its text.
  expect(await opened.source()).toBe(index)
  await opened.edit({ kind: "remove", source: "main.tsx:other-2" })
  expect(opened.shown()).toEqual([["A"]])
  // With the copy gone this scene is again all that `Main` draws, so its removal takes the use out
  // of `index.tsx`.
  await opened.edit({ kind: "remove", source: "main.tsx:other" })
  expect(await opened.source()).not.toContain("<Main />")
})

test("a copy lies right above what it was made from, and not above all that the component draws", async () => {
  const intro = `
const Intro = () => (
  <>
    <text id="below">A</text>
    <text id="above">B</text>
  </>
)`
  const opened = await Film.open(film("<Intro />", intro))
  await opened.duplicate("index.tsx:below")
  expect(opened.shown()).toEqual([["A", "A", "B"]])
})

test("what is kept for one use stays with it when others come and go before it", async () => {
  const opened = await Film.open(film(`<Lines first="A" />\n<Lines first="B" />\n<Lines first="C" />`, LINES))
  const kept = async () => Object.keys(JSON.parse(await opened.source("overrides.json"))["index.tsx"])
  await opened.edit({ kind: "set", source: opened.text("C"), props: { color: "red" } })
  expect(await kept()).toEqual(["first (Lines 3 in main)"])
  // Each use draws two texts, so the first two addresses are those of the use that says "A".
  const both = opened.all("first", "second").slice(0, 2)
  await opened.edit(...both.map((source): Edit => ({ kind: "remove", source })))
  expect(opened.shown()).toEqual([["B", "", "C", ""]])
  expect(await kept()).toEqual(["first (Lines 2 in main)"])
  await opened.edit({ kind: "wrap", sources: opened.all("first", "second").slice(2), tag: "group", props: { id: "g" } })
  expect(await kept()).toEqual(["first (Lines in g)"])
})

test("one batch can change, group and copy uses that have no ids", async () => {
  const opened = await Film.open(film(`<Lines first="A" />\n<Lines first="B" />`, LINES))
  const [a, a2, b] = opened.all("first", "second")
  // Sets `y`, which `Lines` doesn't take from its props, so each value ends up in the overrides
  // under the name of its use.
  const x = (source: string, x: number): Edit => ({ kind: "set", source, props: { y: x } })
  const copy: Edit = {
    kind: "insert",
    parent: "index.tsx:main",
    before: a,
    jsx: `<Lines first="C" />`,
    source: "pending:c",
  }
  const wrap: Edit = { kind: "wrap", sources: [a!, a2!], tag: "group", props: { id: "g" } }
  // All addresses but the pending one were read before the batch. The copy put before A would make
  // B the third use in main, until the group takes A out and B is the second again.
  const { ids, reasons } = await opened.edit(x(a!, 1), copy, x("pending:c", 3), wrap, x(b!, 2))
  expect(reasons).toEqual([])
  expect(opened.shown()).toEqual([["C", "", "A", "", "B", ""]])
  expect(ids["pending:c"]).toBe(opened.text("C"))
  expect(JSON.parse(await opened.source("overrides.json"))["index.tsx"]).toEqual({
    "first (Lines in main)": { y: 3 },
    "first (Lines in g)": { y: 1 },
    "first (Lines 2 in main)": { y: 2 },
  })
  // An inserted use carries an id only while its batch runs, and it is taken off at the end.
  expect(await opened.source()).not.toContain("<Lines id")
})
