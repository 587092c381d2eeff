/*
 * Takes the code out of the handbook's Markdown, runs it, and holds the texts against the app's
 * own types and tools. The first hook reads the texts, starts a test app and writes the code
 * blocks as projects into a folder in that app's home, beside generated media. The tests then
 * type-check this folder, open the projects and look at their pictures, or compare words and links
 * in the texts with what is there. They share what the hook has filled in, so they depend on it
 * having run to its end.
 */
import { execFile } from "node:child_process"
import { existsSync } from "node:fs"
import { cp, mkdir, readdir, readFile, symlink, writeFile } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { z } from "zod"
import { FILES } from "../../renderer/host/lottie/test-files"
import { COMPOSITION_TAGS, VISUAL_TAGS } from "../../shared/source/tags"
import { type ElementPlace, SourceTree, tagOf } from "../edit/source/tree"
import { startTestApp, type TestApp } from "../ipc/test-app"
import { ffmpeg } from "../media/ffmpeg"
import { agentsGuide } from "../projects/new/agents-guide"
import { ensureTypes } from "../projects/new/element-types"
import { TSCONFIG } from "../projects/new/starter"
import { readArguments } from "./offer"
import { recordIn, type Shape, sampleOf } from "./sample"
import { toolsPage } from "./test-tools-page"

// The handbook that agents read. Its examples run as an agent would run them: a block that begins with an element is a
// part of a scene, one that exports a component is a project, and one that begins with a file's name lies beside the
// projects of its text.

const DOCS = "resources/docs"
const TYPES = "resources/jsx-types"
const EXAMPLES = "skills/pelmor-editor/examples"

/** For so many seconds each part has the scene to itself. */
const TURN = 10
/** When entrances are over and exits have not begun. */
const LOOK_AT = 1.3

/** For captions that are made from a scene's own sound: no service makes them yet. */
const NOT_YET = ["seed"]

interface Example {
  /** The text, without its ending, and the line. */
  name: string
  code: string
}

const texts = new Map<string, string>()
let parts: Example[]
let projects: string[]
let on: TestApp
let folder: string

// Texts come first, since the examples are cut from them, and the app comes before any writing,
// since the folder lies in its home.
beforeAll(async () => {
  // readdir promises no order; sorting gives each part the same turn in every run.
  for (const file of (await readdir(DOCS, { recursive: true })).sort()) {
    if (file.endsWith(".md")) texts.set(file, await readFile(join(DOCS, file), "utf8"))
  }
  on = await startTestApp({ dialogs: {} as never, system: {} as never }, resolve("dist"))
  folder = join(on.home, "handbook")
  await makeMedia()

  const examples = [...texts].map(([file, text]) => examplesIn(file, text))
  parts = examples.flat().filter(({ code }) => /^<(?!scene)/.test(code))
  await writeParts()
  projects = (await Promise.all([...examples.map(writeProjects), copyExamples()])).flat()
})
afterAll(() => on.close())

/**
 * A name ends in the line of the opening fence, so that a failure leads back to its place: eleven
 * line breaks before the fence split into twelve pieces, and a block in a/b.md becomes a/b-12.
 */
function examplesIn(file: string, text: string): Example[] {
  // The s flag lets the dot cross lines, and the lazy star stops at the first closing fence, so
  // two blocks never melt into one.
  return Array.from(text.matchAll(/^```tsx\n(.*?)^```$/gms), ({ 1: code, index }) => ({
    name: `${file.slice(0, -3)}-${text.slice(0, index).split("\n").length}`,
    code: code!,
  }))
}

/**
 * Closing tags don't match, as a slash follows their bracket. Repeats stay in, and names of
 * components count too.
 */
const tagsIn = (code: string): string[] => code.match(/(?<=<)[a-z]\w*/gi) ?? []

/** Writes a project in which the parts follow each other. */
async function writeParts(): Promise<void> {
  // Part 0 has seconds 0 to 10, part 1 has 10 to 20, so one capture at a known time shows one part
  // alone.
  const turns = parts.map((_, i) => `<group start={${i * TURN}} end={${(i + 1) * TURN}}><Part${i} /></group>`)
  // The plain rect lies behind all turns, 30 seconds for three parts. A part that draws nothing
  // thus leaves a picture of one colour, which areBlank can tell.
  await write(
    "parts/index.tsx",
    `${parts.map(({ name }, i) => `import Part${i} from "./${name}"`).join("\n")}
export default () => <stage><scene id="main">
<rect width={1920} height={1080} fill="#0f172a" end={${parts.length * TURN}} />
${turns.join("\n")}
</scene></stage>
`,
  )
  for (const { name, code } of parts) await write(`parts/${name}.tsx`, `export default () => <>\n${code}</>\n`)
}

/** Writes the projects of one text, each with the files that the text names; gives their folders. */
async function writeProjects(examples: Example[]): Promise<string[]> {
  // Only a first line such as "// data.ts" names a file; .tsx doesn't match, as the line must end
  // after .ts. Without a match, file is undefined and the block is dropped here.
  const files = examples.flatMap(({ code }) => {
    const [, file] = /^\/\/ (\S+\.ts)\n/.exec(code) ?? []
    return file ? [{ file, code }] : []
  })
  // With the m flag any line may begin so, which lets imports and helpers stand before the
  // component.
  const entries = examples.filter(({ code }) => /^(<scene|export default)/m.test(code))
  for (const { name, code } of entries) {
    const isScene = code.startsWith("<scene")
    await write(`${name}/index.tsx`, isScene ? `export default () => <stage>${code}</stage>\n` : code)
    for (const { file, code } of files) await write(`${name}/${file}`, code)
  }
  return entries.map(({ name }) => name)
}

async function copyExamples(): Promise<string[]> {
  await cp(join(DOCS, EXAMPLES), join(folder, EXAMPLES), { recursive: true })
  return (await readdir(join(DOCS, EXAMPLES))).map((name) => `${EXAMPLES}/${name}`)
}

async function write(file: string, text: string): Promise<void> {
  await mkdir(dirname(join(folder, file)), { recursive: true })
  await writeFile(join(folder, file), text)
}

/** The files that examples play. */
async function makeMedia(): Promise<void> {
  const spoken = "We start at dawn. The dough has rested since Friday, and nobody talks before the first coffee. Never."
  // The first word runs from 0.2 to 0.5 s, the second from 0.55 to 0.85 s. The eighteenth and last
  // ends at 6.45 s, well within the 12 seconds of the recording.
  const words = spoken.split(" ").map((text, i) => ({ text, start: 0.2 + i * 0.35, end: 0.5 + i * 0.35 }))
  await write("assets/talk.json", JSON.stringify({ segments: [{ text: spoken, words }] }))
  await write("assets/spinner.json", FILES["sliding.json"]!)
  const picture = (size: string) => ["-f", "lavfi", "-i", `testsrc2=s=${size}:r=30:d=12`]
  // Loud and quiet take turns that never repeat, so that two recordings of it fit together in one place alone.
  const speech = ["-f", "lavfi", "-i", "anoisesrc=d=12:r=48000:seed=7,volume='gt(sin(t*t),0)*0.5+0.01':eval=frame"]
  // The same seed gives talk.mp4 and mic.wav the same noise. Placed after the input, -ss drops the
  // first 0.75 s, so what mic.wav plays at 1 s comes at 1.75 s in talk.mp4.
  const files: [name: string, ...args: string[]][] = [
    ["talk.mp4", ...picture("320x180"), ...speech, "-pix_fmt", "yuv420p"],
    ["mic.wav", ...speech, "-ss", "0.75"],
    ["music.mp3", "-f", "lavfi", "-i", "sine=d=12"],
    ["forest.jpg", ...picture("640x360"), "-frames:v", "1"],
    ["photo.jpg", ...picture("360x640"), "-frames:v", "1"],
    ["circle.png", "-f", "lavfi", "-i", "color=white:s=64x64,format=rgba", "-frames:v", "1"],
  ]
  // ffmpeg makes no folders; assets is there because write has already put the JSON files into it.
  await Promise.all(files.map(([name, ...args]) => ffmpeg([...args, join(folder, "assets", name)])))
}

/** Opens a project as an agent would, and looks at its scene. */
async function look(project: string, times: number[]): Promise<Uint8Array[]> {
  const dir = join(folder, project)
  await cp(join(folder, "assets"), join(dir, "assets"), { recursive: true })
  const { projects, worker } = on.app.services
  const { id } = await projects.open(dir)
  await projects.ensureCompiles(id)
  const order = { projectId: id, id: "main" }
  const { issues } = await worker.ask("check", order)
  expect(issues, project).toEqual([])
  // The callers match pictures to times by index, so they need one picture for each time.
  const looking = { ...order, times, separate: true }
  const { images } = await worker.ask("capture", looking)
  return images.map(({ png }) => png)
}

/** Which of the pictures show one colour and nothing else. */
async function areBlank(pictures: Uint8Array[]): Promise<boolean[]> {
  // A picture of this size is 64 × 36 × 3 = 6912 bytes of raw RGB, so the second one starts at
  // byte 6912.
  const [width, height] = [64, 36]
  const small = ["-vf", `scale=${width}:${height},format=rgb24`, "-fps_mode", "passthrough", "-f", "rawvideo", "pipe:1"]
  // All PNGs go through one run, end to end. Passthrough keeps ffmpeg from dropping or repeating
  // frames, which would shift the later pictures to wrong indexes.
  const pixels = await ffmpeg(["-f", "png_pipe", "-i", "pipe:0", ...small], { input: Buffer.concat(pictures) })
  return pictures.map((_, i) => {
    const frame = pixels.subarray(i * width * height * 3, (i + 1) * width * height * 3)
    // Each byte is held against the same channel of the first pixel. Beside a red of 15, a red of
    // 22 still counts as the same colour and 23 doesn't.
    return frame.every((value, at) => Math.abs(value - frame[at % 3]!) < 8)
  })
}

test("examples type-check against what a project gets", async () => {
  await write("tsconfig.json", JSON.stringify(TSCONFIG))
  await ensureTypes(folder, resolve(TYPES))
  await symlink(resolve("node_modules"), join(folder, "node_modules"))
  await cp(join(DOCS, "examples"), join(folder, "examples"), { recursive: true })
  const tsc = [resolve("node_modules/typescript/bin/tsc"), "-p", folder]
  // The error of a non-zero exit is passed over: tsc prints its findings to stdout, and comparing
  // that text shows them in the failure.
  expect(await new Promise((tell) => execFile(process.execPath, tsc, (_, findings) => tell(findings)))).toBe("")
})

test("examples of elements draw, with nothing that a check finds fault with", async () => {
  const pictures = await look(
    "parts",
    parts.map((_, i) => i * TURN + LOOK_AT),
  )
  const blank = await areBlank(pictures)
  const hasPicture = ({ code }: Example) => tagsIn(code).some((tag) => VISUAL_TAGS.has(tag))
  // Equal values are the faults, in both directions: a part with a visual tag that came out blank,
  // or one without any that drew something.
  expect(parts.filter((part, i) => blank[i] === hasPicture(part)).map(({ name }) => name)).toEqual([])
})

test("whole examples run and draw, with nothing that a check finds fault with", async () => {
  const pictures = await Promise.all(projects.map((project) => look(project, [LOOK_AT])))
  const blank = await areBlank(pictures.flat())
  expect(projects.filter((_, i) => blank[i])).toEqual([])
})

test("examples write in the scene what people shall move by hand, and components fill it", async () => {
  const sources = await Promise.all(projects.map((name) => readFile(join(folder, name, "index.tsx"), "utf8")))
  const inScenes = sources
    .flatMap((source) => new SourceTree(source, "index.tsx").elements)
    .filter((element) => element.up?.node.type === "JSXElement" && tagOf(element.up as ElementPlace) === "scene")
  // Without this, a parser that found no elements would let the next line pass on an empty list.
  expect(inScenes.length).toBeGreaterThan(20)
  expect(inScenes.map(tagOf).filter((tag) => tag !== "Show" && !/^[a-z]/.test(tag!))).toEqual([])
})

test("the language reference shows every element and names every prop and value", async () => {
  const reference = [...texts].filter(([file]) => file.startsWith("reference/jsx")).map(([, text]) => text)
  // Doc comments go first, or quoted words inside them would count as values.
  const types = (await readFile(join(TYPES, "index.d.ts"), "utf8")).replace(/\/\*\*.*?\*\//gs, "")
  const vocabulary = types.matchAll(/^ {2}(\w+)\??:|"([a-z]\w*)"/gim)
  const named = new Set(reference.join().match(/\w+/g))
  const words = Array.from(vocabulary, ([, prop, value]) => prop ?? value!)
  // The lists must be equal, so this also fails once a word in NOT_YET gets into the reference,
  // until it is taken off that list.
  expect([...new Set(words)].filter((word) => !named.has(word))).toEqual(NOT_YET)

  const shown = new Set(
    [...texts].flatMap(([file, text]) => examplesIn(file, text)).flatMap(({ code }) => tagsIn(code)),
  )
  expect(COMPOSITION_TAGS.filter((tag) => !shown.has(tag))).toEqual([])
})

test("projects tell agents of no tool that isn't there", async () => {
  const words = Array.from(
    agentsGuide("Film", "/films/film", "/app/docs").matchAll(/`([a-z]+(_[a-z]+)*)`/g),
    ([, word]) => word,
  )
  const tools = new Set((await on.app.tools()).map(({ name }) => name))
  // Shows that the pattern still finds names, those with underscores included, before their
  // absence means anything.
  expect(words).toContain("user_edits")
  expect(words.filter((word) => !tools.has(word!) && word !== "pelmor")).toEqual([])
})

test("every tool is listed, and calls are written as the tools take them", async () => {
  const tools = await on.app.tools()
  const text = texts.get("reference/which-tool.md")!
  const rows = text.slice(0, text.indexOf("\n## ")).matchAll(/^\| (`.*?`) \|/gm)
  const listed = Array.from(rows, ([, names]) => names!.match(/\w+/g)!).flat()
  // Sorted lists rather than sets, so a tool that is listed twice fails as well.
  expect(listed.sort()).toEqual(tools.map(({ name }) => name).sort())
  for (const [, name, args] of [...texts.values()].join().matchAll(/^pelmor call (\w+) '(.*)'$/gm)) {
    const tool = tools.find((tool) => tool.name === name)!
    expect(readArguments(tool, JSON.parse(args!))).toBeTruthy()
  }
})

test("the page of all tools says what the tools say of themselves, and each form that it shows is taken", async () => {
  const tools = await on.app.tools()
  expect(tools.filter(({ example }) => !example).map(({ name }) => name)).toEqual([])
  // `npx vitest run src/main/mcp/handbook.test.ts -u` writes it anew.
  await expect(toolsPage(tools)).toMatchFileSnapshot(resolve(DOCS, "reference/tools.md"))
  for (const { name, input } of tools) {
    for (const [field, type] of Object.entries(input)) {
      const sample = sampleOf(z.toJSONSchema(type as z.ZodType, { io: "input", target: "draft-7" }) as Shape)
      if (typeof sample !== "string") expect(z.safeParse(type, sample).success, `${name}: ${field}`).toBe(true)
      // What is misspelt inside of a field would be left out, and the call succeed without it.
      const inside = recordIn(z.toJSONSchema(type as z.ZodType, { io: "input", target: "draft-7" }) as Shape)
      // For input schemas, zod writes additionalProperties: false only where an object is strict.
      if (inside.properties) expect(inside.additionalProperties, `${name}: ${field}`).toBe(false)
    }
  }
})

test("texts lead to texts that are there, and the first one is read whole", () => {
  // Only relative paths match: a colon or a # in the link keeps it out of this check.
  const links = [...texts].flatMap(([file, text]) =>
    Array.from(text.matchAll(/\]\(([\w./-]+)\)/g), ([, link]) => join(DOCS, dirname(file), link!)),
  )
  expect(links.length).toBeGreaterThan(10)
  expect(links.filter((link) => !existsSync(link))).toEqual([])
  // Some agents read no more than 2 KB of a server's instructions, and the way to the other texts comes last.
  expect(texts.get("INSTRUCTIONS.md")!.length).toBeLessThan(1600)
})
