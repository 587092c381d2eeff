/*
 * Checks what compileProject and resolveEntry make of real folders on disk. Each test lays out a
 * project in a temporary folder, compiles it, and compares the result, and often the files as they
 * stand afterwards, with what it expects. The shared variable `folder` is set anew before each
 * test and read by the path helpers, so the tests here have to run one after another. One test
 * goes further and runs the compiled code in a page, to compare the tree it builds with the
 * source.
 */
import { execFileSync } from "node:child_process"
import { writeFileSync } from "node:fs"
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { startTestHost } from "../../renderer/host/test-host/open"
import { sha1 } from "../files/content/sums"
import { compileProject, resolveEntry } from "./compile"

let folder: string
/**
 * Both helpers look at `folder` when they are called, so they follow the folder of the running
 * test.
 */
const at = (path: string) => join(folder, path)
const text = (path: string) => readFile(at(path), "utf8")

/**
 * Existing files are overwritten and others stay, so a second call within a test adds to the
 * project or changes it. Parent folders are made first, which lets a test name nested paths in any
 * order.
 */
async function write(files: Record<string, string | Uint8Array>): Promise<void> {
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(at(path)), { recursive: true })
    await writeFile(at(path), content)
  }
}

const film = (elements: string) =>
  `export default () => <stage id="stage"><scene id="main">${elements}</scene></stage>\n`

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-compile-"))
})
afterEach(() => rm(folder, { recursive: true }))

// A named main wins only if it exists and ends like a script: `gone.tsx` is not on disk and
// `data.json` has the wrong ending, so both fall through to the fixed names. Among those the order
// is index.tsx, index.ts, index.jsx, index.js, whatever order the files were written in. An
// undefined main is dropped by JSON.stringify, which leaves `{}`.
test.each([
  ["app.tsx", ["app.tsx", "index.tsx", "index.js"], "app.tsx"],
  ["src/main.tsx", ["src/main.tsx", "index.tsx"], "src/main.tsx"],
  ["gone.tsx", ["index.tsx", "index.ts"], "index.tsx"],
  ["data.json", ["data.json", "index.ts", "index.jsx"], "index.ts"],
  [undefined, ["index.js", "index.jsx"], "index.jsx"],
])("with main %s and the files %j a project starts from %s", async (main, files, entry) => {
  // Empty files will do, as the entry is looked up by existence and not read.
  await write({ "package.json": JSON.stringify({ main }), ...Object.fromEntries(files.map((file) => [file, ""])) })
  expect(await resolveEntry(folder)).toBe(entry)
})

// The package.json is broken JSON and counts as an empty one, so the error is about the entry and
// not about parsing. The folder's path stays in this message because compileProject cuts it only
// where a separator follows, and here a colon does.
test("a folder without an entry file says what to add", async () => {
  await write({ "notes.txt": "", "package.json": "{" })
  expect(await compileProject(folder)).toMatchObject({
    ok: false,
    error: `No entry file in ${folder}: set "main" in package.json or add one of index.tsx, index.ts, index.jsx, index.js.`,
  })
})

// Opening a pipe for reading waits until something writes to it, so a compile that simply read
// this package.json would hang. The first compile shows that the same project is fine until the
// pipe is there.
test("a pipe that comes in the place of a package's facts is named, and holds up no film", async () => {
  await write({ "index.tsx": `import { a } from "./parts/a"\nconsole.log(a)\n${film("<rect id='r' />")}` })
  await write({ "parts/a.ts": "export const a = 1" })
  expect(await compileProject(folder)).toMatchObject({ ok: true })
  execFileSync("mkfifo", [at("parts/package.json")])
  expect(await compileProject(folder)).toMatchObject({
    ok: false,
    error: expect.stringContaining("parts/package.json is no ordinary file"),
  })
})

// The source mixes odd spacing, a comment that mentions a tag, ids of both kinds, SVG inside a
// page and a component, so that a careless edit of the text would show.
test("elements get their ids in the source, once, and nothing else there changes", async () => {
  const source = `import { Title } from "./title"
const names = ["a"]
export default () => (
  <stage>
    <scene   name="Main"
      active
    >{/* the <rect> */}
      <marker time={1}/>
      <rect id="kept" x={1} /><rect id={names[0]}/>
      <html id="page"><svg><marker /><text>SVG</text></svg></html>
      {names.map((name) => <text>{name}</text>)}<Title />
    </scene>
  </stage>
)
`
  await write({ "index.tsx": source, "title.ts": `export const Title = () => null` })
  const heard: string[][] = []
  const first = await compileProject(folder, { onWrite: (...told) => heard.push(told) })
  const written = await text("index.tsx")
  expect(first).toMatchObject({ ok: true, stamped: ["index.tsx"], files: ["index.tsx", "title.ts"] })
  // The hook hears the full path, the text with ids and the text before, once for the one file
  // that changed.
  expect(heard).toEqual([[at("index.tsx"), written, source]])
  // The digest is that of the stamped text. With the digest of the text as it was read, the
  // compile's own write would look like a change by someone else.
  expect(first.digests["index.tsx"]).toBe(sha1(written))
  // The four are the stage, the scene, the first marker and the text in the loop. The rects have
  // ids already, one of them as an expression, the marker and text within the html element belong
  // to the page, and Title is a component.
  expect(written.match(/ id="[0-9a-z]{6}"/g)).toHaveLength(4)
  // The scene's id goes right behind its last attribute, `active`, and leaves the line break
  // before the closing bracket alone.
  expect(written).toMatch(/<stage id="\w{6}">\n.*\n +active id="\w{6}"\n +>/)
  // The ids that the source had are four letters long, so the pattern for six takes out just the
  // new ones.
  expect(written.replace(/ id="\w{6}"/g, "")).toBe(source)

  expect((await compileProject(folder)).stamped).toEqual([])
  expect(await text("index.tsx")).toBe(written)
})

test.each([
  ["index.tsx", { stamp: false }],
  ["index.ts", {}],
  ["index.js", {}],
])("%s is left alone with %j", async (file, options) => {
  await write({ [file]: "export default () => <stage><scene /></stage>" })
  const { ok, code, stamped } = await compileProject(folder, options)
  expect({ ok, stamped }).toEqual({ ok: true, stamped: [] })
  expect(code).toContain(`"${file}:@1"`)
  expect(await text(file)).toBe("export default () => <stage><scene /></stage>")
})

// In latin1 the é is a single byte that is not valid UTF-8. Reading the file as text turns it into
// a replacement character, and writing that text back with an id would lose the letter for good.
// Hence the text element stays without an id, and the comparison is of bytes.
test("a source in another encoding keeps its letters", async () => {
  const source = Buffer.from(film("<text>Caf\u00e9</text>"), "latin1")
  await write({ "index.tsx": source })
  expect(await compileProject(folder)).toMatchObject({ ok: true, stamped: [] })
  expect(await readFile(at("index.tsx"))).toEqual(source)
})

// Both files lack an id, so both are due to be stamped. The hook runs before a file is replaced
// and isn't awaited, so the save in it is synchronous and has landed when the compile goes on. The
// other file then no longer holds the text that its ids were made for, and is skipped.
test("what someone saves while the project compiles stays as they saved it", async () => {
  await write({ "index.tsx": `import "./part"; ${film("<rect />")}`, "part.tsx": film("<text />") })
  const saved = film("<text>Saved</text>")
  const { ok, stamped, digests } = await compileProject(folder, {
    onWrite: () => writeFileSync(at("part.tsx"), saved),
  })
  expect({ ok, stamped }).toEqual({ ok: true, stamped: ["index.tsx"] })
  expect(await text("part.tsx")).toBe(saved)
  // The digest stays that of the text that was bundled, so changedFiles reports the saved file and
  // the next compile can pick it up.
  expect(digests["part.tsx"]).toBe(sha1(film("<text />")))
})

// The bundler works in the real folder, while ids are written to the path that the caller gave. A
// caller that compares paths with its own would not recognise `real/index.tsx`.
test("a project behind a link is written to under the name that it was given", async () => {
  await write({ "real/index.tsx": "export default () => <stage />" })
  await symlink(at("real"), at("link"))
  const paths: string[] = []
  const { stamped } = await compileProject(at("link"), { onWrite: (path) => paths.push(path) })
  expect([paths, stamped]).toEqual([[at("link/index.tsx")], ["index.tsx"]])
})

test("pictures, texts and packages go into the bundle; the project's own files are listed with their digests", async () => {
  // The byte 255 never occurs in UTF-8, so a picture that went through text on its way would come
  // out with other base64 and another digest.
  const png = Buffer.from([137, 80, 78, 71, 0, 255])
  await write({
    "index.tsx": `
      import size from "package"
      import data from "./data.json"
      import logo from "./art/logo.png"
      import wave from "./wave.glsl"
      export default () => <stage id="stage" name={[size, data.title, logo, wave].join()} />`,
    "data.json": `{ "title": "From data" }`,
    "art/logo.png": png,
    "wave.glsl": "void main() {}",
    "node_modules/package/index.js": `export default <never>compiled</never> && "From a package"`.replace(
      /<.*> && /,
      "",
    ),
  })
  const { error, code, files, digests } = await compileProject(folder)
  // This stands first so that a failed compile shows its message and not just a missing piece of
  // code.
  expect(error).toBeUndefined()
  for (const part of ["From a package", "From data", `data:image/png;base64,${png.toString("base64")}`, "void main"]) {
    expect(code).toContain(part)
  }
  // Only sources that are compiled count as files. Data, pictures and shaders are listed by their
  // digests, and the package is in neither list.
  expect(files).toEqual(["index.tsx"])
  expect(Object.keys(digests).sort()).toEqual(["art/logo.png", "data.json", "index.tsx", "wave.glsl"])
  expect(digests["art/logo.png"]).toBe(sha1(png))
})

// The project is series/one in the workspace series. Next to it, series/brand is a plain shared
// folder, while series/two has a .pelmor folder and its files are refused. Every readable target
// says "Found", so code that contains the word shows that the file was really read.
test("a project reads packages and what its workspace shares, and no other file of its person", async () => {
  await write({
    "series/brand/theme.json": `"Found"`,
    "series/brand/theme.ts": `export default "Found"`,
    "series/brand/card.tsx": "export default () => <rect />",
    "series/.data/theme.json": `"Found"`,
    "node_modules/.store/fonts/node_modules/fonts/index.js": `export default "Found"`,
    "node_modules/fonts/.keys.json": `"Found"`,
    "other/node_modules/fonts/index.js": `export default "Found"`,
    "secret.json": `"Found"`,
    "series/two/.pelmor/jsx/index.d.ts": "",
    "series/two/notes.txt": "Found",
    "series/two/texts/notes.json": `"Found"`,
    "series/two/node_modules/words/index.js": `export default "Found"`,
  })
  // These links lead from places that may be read to real places that may not: into series/two,
  // and out of the workspace. They are refused, so it is the real path that counts.
  await symlink(at("series/two/notes.txt"), at("series/brand/notes.txt"))
  await symlink(at("series/two/texts"), at("node_modules/texts"))
  await symlink(at("secret.json"), at("series/brand/link.json"))
  // Here the real path runs through the dotted folder .store, yet it is a package within
  // node_modules and is let in. A dotted file inside a package, `fonts/.keys.json`, is not.
  await symlink(at("node_modules/.store/fonts/node_modules/fonts"), at("node_modules/linked"))

  // Gives either the start of the refusal or whether the text was found, followed by the digests'
  // paths other than the entry's. The pattern takes two words after "project", which is enough to
  // tell "project. A project" from "project and has". The import is the key of the result, so a
  // failing row names itself.
  const outcome = async (from: string, workspace: string | undefined) => {
    await write({ "series/one/index.tsx": `import data from "${from}"; export default () => <stage id={data} />` })
    const { code, error, digests } = await compileProject(at("series/one"), { workspace })
    const sentence = error?.match(/lies outside the project\S* \w+ \w+/)?.[0]
    return { [from]: sentence ?? [code!.includes("Found"), ...Object.keys(digests).filter((file) => file !== INDEX)] }
  }
  const refused = "lies outside the project. A project"
  // A shared file is listed by its full path, as it lies outside the project, and a package adds
  // no digest. `../brand/theme` finds the .ts file although a .json stands beside it. The card is
  // refused in other words than the rest: it is shared source with an element in it.
  for (const [from, expected] of [
    ["../brand/theme.json", [true, at("series/brand/theme.json")]],
    ["../brand/theme", [true, at("series/brand/theme.ts")]],
    ["../brand/card", "lies outside the project and has"],
    ["../brand/link.json", refused],
    ["../.data/theme.json", refused],
    ["../../secret.json", refused],
    [at("secret.json"), refused],
    ["linked", [true]],
    ["fonts/.keys.json", refused],
    ["../../other/node_modules/fonts", refused],
    ["../two/notes.txt", refused],
    ["../two/texts/notes.json", refused],
    ["../brand/notes.txt", refused],
    ["texts/notes.json", refused],
    ["../two/node_modules/words", refused],
  ] as const) {
    expect(await outcome(from, at("series"))).toEqual({ [from]: expected })
  }
  // A workspace that doesn't contain the project is dropped by bundleProject, so `other` opens no
  // more than having none.
  for (const workspace of [undefined, at("other")]) {
    expect(await outcome("../brand/theme.json", workspace)).toEqual({ "../brand/theme.json": refused })
  }
})

test("no configuration of a project runs code here", async () => {
  // Whoever loads this script leaves the file `ran` behind. The path goes through JSON.stringify
  // to become a valid string literal in the script.
  const spy = `require("node:fs").writeFileSync(${JSON.stringify(at("ran"))}, ""); module.exports = () => ({})`
  const naming = JSON.stringify({ plugins: ["./spy.cjs"] })
  // The entry lies in src, so configuration beside it and at the project's root are both within
  // reach, along with the fields in package.json.
  await write({
    "spy.cjs": spy,
    "src/spy.cjs": spy,
    "babel.config.cjs": spy,
    ".babelrc": naming,
    "src/.babelrc.json": naming,
    "package.json": `{ "main": "src/index.tsx", "babel": ${naming}, "browserslist": ["extends ./spy.cjs"] }`,
    "src/index.tsx": film(""),
  })
  expect((await compileProject(folder)).ok).toBe(true)
  // The read has to fail because the file was never made; the check before it shows that the
  // compile really went through.
  await expect(text("ran")).rejects.toThrow("ENOENT")
})

// An annotation belongs to the declaration below it, so the one at the end of the line of `plain`
// makes no control. Without a path the label comes from the name, boxSize giving "Box Size"; the
// path "Look/Mode" gives the group Look and the label Mode.
test("constants marked for the inspector become its controls", async () => {
  await write({
    "index.tsx": `const plain = 1 // @inspect
const other = 2
// @inspect number min=0
const boxSize = 40
/** @inspect select options="a,b" path="Look/Mode" */
const mode = "a"
${film("<rect x={boxSize + other + plain} name={mode} />")}`,
  })
  const file = "index.tsx"
  expect((await compileProject(folder)).controls).toEqual([
    { file, name: "boxSize", key: "index.tsx:boxSize", type: "number", min: 0, value: 40, label: "Box Size" },
    {
      file,
      name: "mode",
      key: "index.tsx:mode",
      type: "select",
      options: ["a", "b"],
      value: "a",
      label: "Mode",
      group: "Look",
    },
  ])
})

test.each([
  ["number\nconst a = `1`", "@inspect number needs a number literal initializer"],
  ["boolean\nconst a = !1", "@inspect boolean needs a boolean literal initializer"],
  [
    `select options="a,b"\nconst a = "c"`,
    `@inspect select is initialized with "c", which is not one of its options (a, b)`,
  ],
  ["number min=x\nconst a = true", `@inspect: "min" must be a number, not "x"`],
  ["number\nlet a = 1", "@inspect only works on a top-level const"],
  ["number\nconst a = 1, b = 2", "@inspect annotates a single const declaration"],
  ["number\nconst [a] = [1]", "@inspect needs a plain name, not a destructuring"],
  [
    "number\nexport const a = 1",
    "@inspect variables cannot be exported; declare the variable in the file that uses it",
  ],
  [
    "number\nconst a = 1; export { a }",
    "@inspect variables cannot be exported; declare the variable in the file that uses it",
  ],
])("an annotation that can't hold is refused: %s", async (annotated, sentence) => {
  await write({ "index.tsx": `// @inspect ${annotated}\n${film("")}` })
  // The line break at the end makes sure that nothing more follows the sentence on its line.
  expect((await compileProject(folder)).error).toContain(`index.tsx: ${sentence}\n`)
})

const INDEX = "index.tsx"
/**
 * These errors carry no line and column after the file's name, as the excerpt below them marks the
 * place. The bundler's errors have both.
 */
const AT_INDEX = /^index\.tsx: /

test.each([
  ["a capital", film("<Rect />"), "<Rect> is not a tag; write the composition element as <rect>"],
  [
    "a list without its import",
    film("<For each={[1]}>{() => <rect />}</For>"),
    'For> needs an import: add `import { For } from "solid-js"`',
  ],
  ["one id twice", film(`<rect id="a" /><rect id="a" />`), `id "a" is used by two elements in index.tsx; ids must`],
  ["two ids", film(`<rect id="a" id={"b"} />`), "<rect> has 2 `id` attributes; an element can have one"],
  ["a slip in the syntax", film("<rect x=5 />"), "JSX value should be"],
])("%s is refused where it stands", async (_what, source, sentence) => {
  await write({ [INDEX]: source })
  const { ok, error } = await compileProject(folder)
  expect(ok).toBe(false)
  expect(error).toMatch(AT_INDEX)
  expect(error).toContain(sentence)
  expect(error).toContain("> 1 |")
  expect(error).not.toContain(folder)
})

// The import of a type is gone from the compiled module and JSX grows into several lines, so the
// bundler's own positions would be off. Lines count from 1 and columns from 0: `import { gone }
// from ` is 21 characters long, which gives 4:21.
test("the bundler's errors name the places that the author knows", async () => {
  await write({
    [INDEX]: `import type { Theme } from "./theme"
import { color } from "./theme"
const Part = () => <group id="g"><text id="t" x={Math.random()} /></group>
import { gone } from "./gone"
export default () => <stage id="s" name={color} title={gone as Theme} />`,
    "theme.ts": "export interface Theme {}",
  })
  expect((await compileProject(folder)).error).toBe(`index.tsx:4:21: Could not resolve "./gone"`)
  // Exports are compared only once every import resolves, so the second mistake shows up after the
  // first is mended.
  await write({ "gone.ts": "export const gone = 1" })
  expect((await compileProject(folder)).error).toBe(
    `index.tsx:2:9: No matching export in "theme.ts" for import "color". A type needs \`import type\`.`,
  )
  for (const [name, help] of [
    ["react", "written with Solid, not React"],
    ["@a/b/c", "run npm install @a/b in the project's folder"],
  ]) {
    await write({ [INDEX]: `import "${name}"\nexport default () => <stage id="s" />` })
    expect((await compileProject(folder)).error).toContain(help)
  }
})

// `Text` has a capital but is a parameter here, so it is no misspelt tag. The id "b" stands in two
// loops and "a" in two files, and neither counts as used twice.
test("names that are bound, ids of loops and ids of other files are no mistakes", async () => {
  await write({
    [INDEX]: `import { For } from "solid-js"
import { Scene } from "./scene"
const Twice = ({ Text }: { Text: () => unknown }) => <Text />
export default () => (
  <stage id="a"><Scene /><For each={[1, 2]}>{() => <rect id="b" />}</For>{[1].map(() => <rect id="b" />)}<Twice Text={Scene} /></stage>
)`,
    "scene.tsx": `export const Scene = () => <scene id="a" />`,
  })
  expect(await compileProject(folder)).toMatchObject({ ok: true, stamped: [] })
})

// The id "talk" is used by the film's own video and in both pages. The video without an id inside
// a page isn't stamped either.
test("the parts of pages have ids of their own, which may be the same in all of them", async () => {
  const page = (id: string) => `<html id="${id}"><div id="talk" /><video id="talk" /><video /></html>`
  await write({ "index.tsx": film(`<video id="talk" />${page("a")}${page("b")}`) })
  expect(await compileProject(folder)).toMatchObject({ ok: true, stamped: [] })
})

test("the editor's view of elements is taken out of the source's tree", async () => {
  await write({
    [INDEX]: film(`<rect id={"k"} selected camera={{ x: 1 }} playhead={-2} /><rect id="b" expanded={[1, null]} />`),
  })
  const { code, view } = await compileProject(folder)
  // An attribute without a value counts as true, and negative numbers and lists are read as they
  // stand. The camera, an object here, is in neither the view nor the code. An id given as an
  // expression doesn't name its element, so the first rect goes by its number.
  expect(view).toEqual({ "index.tsx:@0": { selected: true, playhead: -2 }, "index.tsx:b": { expanded: [1, null] } })
  expect(code).not.toMatch(/selected|camera|playhead|expanded/)
})

// The annotated variant makes `size` a control, so its value is in the result as well as in the
// code.
test.each(["", "// @inspect number"])(
  "after each change a project with %j in it compiles to what it would from the start",
  async (comment) => {
    const source = `import { useTicker } from "@pelmor/jsx"
${comment}
const size = 4
export const Part = () => {
  const { time } = useTicker()
  return <group id="g" x={1}>
    <rect id="r" width={10} name="One"><solidPaint id="p" color="red" /></rect>
    <text id="t" opacity={time()} y={5}>Title {size}</text>
  </group>
}`
    await write({ [INDEX]: `import { Part } from "./part"\n${film("<Part />")}`, "part.tsx": source })
    // This compile comes first so that the ones in the loop follow an earlier state of the same
    // folder.
    await compileProject(folder)
    for (const [from, to] of [
      ["width={10}", 'width={"50%"}'],
      ["red", "blue &amp; &quot;green&quot; \\"],
      ["y={5}", "y={-5}"],
      ["y={5}", "y"],
      ["Title", "Another\n   title &lt;"],
      ["<rect", `<rect id="new" />{/* new */}<rect`],
      ["<rect", `<rect id="new" x={time()} /><rect`],
      ["opacity={time()}", "opacity={time() > 1 ? 0 : 1}"],
      ["opacity={time()}", "opacity={1}"],
      [`id="g"`, `id="other"`],
      ["size = 4", "size = 5"],
    ] as const) {
      // Each change starts from the original source, so the steps don't add up, and each also
      // takes back the one before.
      await write({ "part.tsx": source.replace(from, to) })
      const again = await compileProject(folder)
      // The second folder has never been compiled, so nothing from earlier compiles can be carried
      // over to it. All elements have ids, the added ones too; otherwise stamping would show up in
      // one result and not in the other.
      const fresh = await mkdtemp(join(tmpdir(), "pelmor-fresh-"))
      for (const file of again.files) await writeFile(join(fresh, file), await text(file))
      // The time taken is left out, as it differs from run to run.
      const { ms: _, ...expected } = await compileProject(fresh)
      await rm(fresh, { recursive: true })
      // Without this, two compiles that fail alike would pass.
      expect(expected.ok).toBe(true)
      expect(again).toMatchObject(expected)
    }
  },
)

// `_el$` is the kind of name that Solid's JSX transform gives its own variables. The author's
// values must still reach the tree: x is 2 * 1 and y is 3.
test("what the source says is what stands in the tree", async () => {
  await write({
    "names.tsx": `const _el$ = 2
export const Names = () => {
  const _own$setProp = 3
  return <rect id="n" x={_el$ * Math.abs(1)} y={_own$setProp} />
}`,
    [INDEX]: `import { For } from "solid-js"
import { useTicker } from "@pelmor/jsx"
import { Names } from "./names"
const size = 2
export default () => {
  const { time } = useTicker()
  const place = { x: 1, __source: "no" }
  return <stage id="s">
    <scene id="sc" name="Tom &amp; Jerry&nbsp;\\o/">
      <text id="a">
        Hi &amp; welcome   &lt;3
        &hellip;&amp;lt;
      </text>
      {/* nothing */}
      <text id="b" opacity={time()}>{"Rock & roll"} &copy; {size * 5} </text>
      <rect id="c" x={-5} active><solidPaint id="d" color="red" /></rect>
      <rect id="e" {...place} y={size} />
      {["k:1"].map((key) => <group id={key}>{[1].map(() => <rect id="r" />)}</group>)}
      <For each={[1]}>{(one) => <rect id={"x"} x={one} />}</For>
      <html id="f"><div title="&quot;">1 &lt; 2</div></html>
      <group id="g" x={Math.abs(-1)}><text id="h" y={size}>{size > 1 ? "Two" : "One"}</text><rect id="i" /></group>
      <Names />
    </scene>
  </stage>
}`,
  })
  const { code, error } = await compileProject(folder)
  expect(error).toBeUndefined()
  const { page, close } = await startTestHost()
  // The code is passed as an argument because the function runs in the page and sees nothing of
  // this scope. The first three nodes, which come before the first text, are skipped, and
  // `__source` and `__keyed` are left out of the printed props.
  const lines = await page.evaluate(async (code) => {
    const { world } = await host.runProject({ ok: true, code })
    return [...world.root.walk()]
      .slice(3)
      .map(({ tag, text, source, props: { __source, __keyed, ...props } }) =>
        tag === "#text" ? text : [tag, source, JSON.stringify(props)].filter(Boolean).join(" "),
      )
  }, code)
  await close()
  expect(lines).toEqual([
    "text index.tsx:a {}",
    "Hi & welcome <3 …&lt;",
    `text index.tsx:b {"opacity":0}`,
    "Rock & roll",
    " © ",
    "10",
    " ",
    `rect index.tsx:c {"x":-5,"active":true}`,
    `solidPaint index.tsx:d {"color":"red"}`,
    `rect index.tsx:e {"x":1,"y":2}`,
    `group index.tsx:@0#k%3A1 {"__loop":"index.tsx:~0","id":"k:1"}`,
    `rect index.tsx:r {"__loop":"index.tsx:~1"}`,
    `rect index.tsx:@1#x {"id":"x","__loop":"index.tsx:~2","x":1}`,
    "html index.tsx:f {}",
    `div {"title":"\\""}`,
    "1 < 2",
    `group index.tsx:g {"x":1}`,
    `text index.tsx:h {"y":2}`,
    "Two",
    "rect index.tsx:i {}",
    `rect names.tsx:n {"__use":"index.tsx:Names in sc","x":2,"y":3}`,
  ])
})
