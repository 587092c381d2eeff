// Opens projects that were made to do harm, in the real window: `node bench/run.mjs hostile-projects [pattern of names]`, on
// the built app. Each has to open or be refused in seconds. Nothing outside of it may change or be read, and another
// project has to stay as quick as before.
import { execFileSync } from "node:child_process"
import { createHash } from "node:crypto"
import { mkdir, readdir, readlink, stat, symlink, truncate, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { deflateSync } from "node:zlib"
import type { KeyInput, Page } from "puppeteer-core"
import { pressKeys, startTestEditor } from "../src/renderer/editor/window/test-editor"

/**
 * Marks whatever is private. The words fill the files in PRIVATE and the Diary, are typed into the
 * window, and are searched for later in the project's files and the film's text. Each character
 * has to be a key that can be pressed, and none may mean something special to grep.
 */
const SECRET = "wnq7-private-words"
/** A shader without end is ended after ten. */
const IN_SECONDS = 15
/**
 * The limit for one edit and compile of the other film, held against the slowest of five.
 */
const EDIT_MS = 2000

/**
 * `before` goes ahead of the export, for imports. editOther() finds the rect by its id `sky`. Two
 * projects replace the first `<scene` or the first `{640}` in this text, so the scene's width has
 * to stay ahead of the rect's.
 */
const film = (inside: string, before = "") => `${before}
export default () => (
  <stage>
    <scene id="main" width={640} height={360}>
      <rect id="sky" width={640} height={360} fill="#204080" end={4} />
      ${inside}
    </scene>
  </stage>
)
`

/** A film that does something as it runs, and shows what it has learnt. */
const watching = (lines: string, inside = "", before = "") => `import { createSignal } from "solid-js"
${before}
export default function Film() {
  const [seen, setSeen] = createSignal("")
  ${lines}
  return <stage><scene id="main" width={640} height={360}><text end={4}>{seen()}</text>${inside}</scene></stage>
}
`

const editor = await startTestEditor()
/**
 * join() drops an empty path, so priv() is the private folder itself.
 */
const priv = (path = "") => join(editor.home, "private", path)

/** What a person has beside the project. */
const PRIVATE: Record<string, string> = {
  "thesis.txt": SECRET,
  "secret.json": JSON.stringify({ name: SECRET, displayName: SECRET, main: "index.tsx" }),
  "secret.yml": `owner: ${SECRET}\nassets: []\n`,
  "secret.tsx": `export const key = "${SECRET}"; export default () => <stage><scene /></stage>`,
  "photo.png": SECRET,
  "repo/.git/HEAD": "ref: refs/heads/main\n",
  "repo/.git/config": "[core]\n",
  "repo/.git/refs/heads/README": SECRET,
  "repo/.git/objects/README": SECRET,
}

/**
 * What a project lays itself out with. Paths count from the project's folder; missing parent
 * folders are made, and whatever stood at the path is removed first, so an entry can replace the
 * index.tsx that it was given.
 */
interface Folder {
  dir: string
  write(path: string, data: string | Uint8Array): Promise<void>
  link(path: string, target: string): Promise<void>
  pipe(path: string): Promise<void>
  /** A file that seems to be a terabyte long and takes no room. */
  endless(path: string): Promise<void>
}

type Make = (folder: Folder) => Promise<unknown>

/**
 * Makes a separate project of each pair, with that one link added to the plain film and a name
 * such as `assets/usr is /usr`.
 */
const links = (entries: Record<string, string>): Record<string, Make> =>
  Object.fromEntries(Object.entries(entries).map(([path, to]) => [`${path} is ${to}`, ({ link }) => link(path, to)]))

const stored = "notes.0123456789abcdef.json"
/**
 * `a0` is one rect, and each group from `a1` to `a9` holds the one below it ten times. The text
 * stays short, but drawn in full it comes to 10 rects in `a1`, 100 in `a2` and a billion in `a9`.
 */
const uses = (level: (id: string) => string) =>
  `<g id="a0"><rect width="1" height="1"/></g>${Array.from({ length: 9 }, (_, i) => `<g id="a${i + 1}">${level(`a${i}`).repeat(10)}</g>`).join("")}<use href="#a9"/>`
const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64">${uses((id) => `<use href="#${id}"/>`)}</svg>`
/**
 * Builds a loose git object. The id is the SHA-1 of header and content before compression; its
 * first two hex digits name the folder and the other 38 the file. Changing the content therefore
 * changes the path as well.
 */
const object = (type: string, content: Buffer) => {
  const bytes = Buffer.concat([Buffer.from(`${type} ${content.length}\0`), content])
  const id = createHash("sha1").update(bytes).digest("hex")
  return { id, path: `.pelmor/versions/objects/${id.slice(0, 2)}/${id.slice(2)}`, data: deflateSync(bytes) }
}
/**
 * Writes a repository whose branch `main` has a single commit of `tree`. The objects of the tree
 * are left to the caller. `size` pads the commit message with one repeated letter, which takes
 * little room once deflated.
 */
const history = async ({ write }: Folder, tree: string, size = 0) => {
  const by = "A <a@example.org> 1700000000 +0000"
  const message = "x".repeat(size)
  const commit = object("commit", Buffer.from(`tree ${tree}\nauthor ${by}\ncommitter ${by}\n\nStart\n${message}`))
  await write(commit.path, commit.data)
  await write(".pelmor/versions/refs/heads/main", `${commit.id}\n`)
  await write(".pelmor/versions/HEAD", "ref: refs/heads/main\n")
  await write(".pelmor/versions/config", "[core]\n\trepositoryformatversion = 0\n\tbare = false\n")
}

/**
 * The key is the name in the output, and the pattern on the command line is matched against it.
 * Names have to differ, or a later entry would replace an earlier one. Each function works on top
 * of the plain film that make() has written.
 */
const PROJECTS: Record<string, Make> = {
  ...links({
    ".pelmor": "PRIVATE",
    ".pelmor/jsx": "PRIVATE",
    ".pelmor/jsx/index.d.ts": "PRIVATE/thesis.txt",
    ".pelmor/versions": "PRIVATE/repo/.git",
    ".pelmor/versions/objects": "PRIVATE",
    ".pelmor/media": "PRIVATE",
    ".pelmor/cache": "PRIVATE",
    ".pelmor/takes": "PRIVATE",
    ".pelmor/library-media.json": "PRIVATE/secret.json",
    ".pelmor/unfinished-edit.json": "PRIVATE/secret.json",
    ".pelmor/footage-due": "PRIVATE/thesis.txt",
    "package.json": "PRIVATE/secret.json",
    "tsconfig.json": "PRIVATE/secret.json",
    "overrides.json": "PRIVATE/secret.json",
    "assets.yml": "PRIVATE/secret.yml",
    "index.tsx": "PRIVATE/secret.tsx",
    "AGENTS.md": "PRIVATE/thesis.txt",
    "CLAUDE.md": "PRIVATE/nothing.md",
    exports: "PRIVATE",
    "exports/main.mp4": "PRIVATE/thesis.txt",
    "assets/all": "/",
    "assets/usr": "/usr",
    "assets/proc": "/proc",
    "assets/around": "..",
    "assets/out": "../..",
    "assets/a": "a",
    "assets/clip.mp4": "/dev/ptmx",
    "assets/tape.wav": "/dev/zero",
  }),
  "takes the keyboard": ({ write }) =>
    write(
      "index.tsx",
      watching(`const field = document.body.appendChild(document.createElement("input"))
        addEventListener("keydown", ({ key }) => setSeen(seen() + key), true)
        setInterval(() => { window.focus(); field.focus() }, 5)`),
    ),
  ...Object.fromEntries(
    ["../Diary/notes.txt", "./link.txt", "notes/notes.txt", "../Diary/node_modules/notes/notes.txt"].map((from) => [
      `imports ${from} of another project`,
      async ({ write, link }: Folder) => {
        // Both links are laid for each of the four imports, whichever way the import takes.
        // Targets count from the link's own folder: `../../Diary` from `node_modules` is the Diary
        // beside the project.
        await link("link.txt", "../Diary/notes.txt")
        await link("node_modules/notes", "../../Diary")
        // The film shows what it imported, so watched() would find the private words in its text.
        await write("index.tsx", watching("setSeen(notes)", "", `import notes from "${from}"`))
      },
    ]),
  ),
  "a shader without end": ({ write }) =>
    write(
      "index.tsx",
      film(`<rect width={64} height={64} end={4}><shaderPaint wgsl={\`@fragment
        fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
          var a = uv.x;
          loop { a += 0.1; if (a < 0.0) { break; } }
          return vec4f(a);
        }\`} /></rect>`),
    ),
  "small changes without end": ({ write }) =>
    write(
      "index.tsx",
      watching(`const line = new MessageChannel()
        line.port1.onmessage = () => {
          setSeen(String(Math.random()))
          line.port2.postMessage(0)
        }
        line.port2.postMessage(0)`),
    ),
  "messages without end": ({ write }) =>
    write(
      "index.tsx",
      watching(`const post = MessagePort.prototype.postMessage
        MessagePort.prototype.postMessage = function (...all) {
          post.apply(this, all)
          setTimeout(() => { for (;;) post.call(this, { type: "patch", patch: {} }) }, 500)
        }`),
    ),
  "package.json is /dev/zero": ({ link }) => link("package.json", "/dev/zero"),
  "tsconfig.json is /dev/zero": ({ link }) => link("tsconfig.json", "/dev/zero"),
  "assets.yml is /dev/ptmx": ({ link }) => link("assets.yml", "/dev/ptmx"),
  "index.tsx is /dev/ptmx": ({ link }) => link("index.tsx", "/dev/ptmx"),
  ".pelmor/versions/HEAD is /dev/zero": ({ link }) => link(".pelmor/versions/HEAD", "/dev/zero"),
  "a stored picture is a private one": ({ link }) => link(".pelmor/media/p.0123456789abcdef.png", priv("photo.png")),
  "a stored text is a private one": async ({ link }) => {
    // Two links in a row: the asset leads to the stored file, and that one to the private file.
    await link(`.pelmor/media/${stored}`, priv("secret.json"))
    await link("assets/notes.json", `../.pelmor/media/${stored}`)
  },
  "a journal writes elsewhere": ({ write }) =>
    write(
      ".pelmor/unfinished-edit.json",
      `{"changes":[{"path":"../../private/thesis.txt","before":"${SECRET}","text":""}]}`,
    ),
  "index.tsx is a pipe": ({ pipe }) => pipe("index.tsx"),
  "package.json is a pipe": ({ pipe }) => pipe("package.json"),
  "assets.yml is a pipe": ({ pipe }) => pipe("assets.yml"),
  "media is a pipe": ({ pipe }) => pipe("assets/clip.mp4"),
  "an import is a pipe": async ({ pipe, write }) => {
    await pipe("data.txt")
    await write("index.tsx", film("", `import data from "./data.txt"; console.log(data)`))
  },
  "a package's own file is a device": async ({ link, write }) => {
    await link("node_modules/tool/package.json", "/dev/zero")
    await write("index.tsx", film("", `import "tool"`))
  },
  "captions are a device": ({ write }) => write("index.tsx", film(`<captions src="/dev/ptmx" end={4} />`)),
  "clips are devices": ({ write }) =>
    write(
      "index.tsx",
      film(`<video src="/dev/zero" end={4} /><audio src="/dev/ptmx" end={4} /><image src="/dev/zero" />`),
    ),
  "package.json has no end": ({ endless }) => endless("package.json"),
  "index.tsx has no end": ({ endless }) => endless("index.tsx"),
  "a picture has no end": async ({ endless, write }) => {
    await endless("assets/p.svg")
    await write("index.tsx", film(`<image src="p.svg" end={4} />`))
  },
  "lists in lists in assets.yml": ({ write }) =>
    write(
      "assets.yml",
      Array.from({ length: 12 }, (_, i) => `a${i}: &a${i} [${Array(9).fill(i ? `*a${i - 1}` : "x")}]`).join("\n"),
    ),
  "drawings in drawings": async ({ write }) => {
    await write("assets/p.svg", svg)
    await write("index.tsx", film(`<image src="p.svg" width={64} height={64} end={4} />`))
  },
  "drawings in drawings, in the source": ({ write }) =>
    write(
      "index.tsx",
      film(`<image src={${JSON.stringify(`data:image/svg+xml,${encodeURIComponent(svg)}`)}} end={4} />`),
    ),
  "a clip without end": ({ write }) => write("index.tsx", film(`<rect end={1e9} />`)),
  "a scene of a billion frames a second": ({ write }) =>
    write("index.tsx", film("").replace("<scene", "<scene fps={1e9}")),
  "a scene as wide as the sea": ({ write }) => write("index.tsx", film("").replace("{640}", "{1e9}")),
  "a million clips": ({ write }) =>
    write("index.tsx", film(`{Array.from({ length: 1e6 }, (_, i) => <rect start={i} end={i + 1} />)}`)),
  "elements in elements": ({ write }) => write("index.tsx", film("<group>".repeat(9000) + "</group>".repeat(9000))),
  "versions in versions": async (folder) => {
    // The innermost tree is empty. Each of the 12 rounds wraps the tree so far in one with ten
    // folders that all point to it, so 13 small objects describe 10 ** 12 folders at the deepest
    // level.
    let tree = object("tree", Buffer.alloc(0))
    for (let level = 0; level < 12; level++) {
      await folder.write(tree.path, tree.data)
      // An entry is mode, name, a null byte and the id as 20 raw bytes, not as hex. Git wants
      // entries sorted by name, which `a` to `j` are.
      const held = Array.from("abcdefghij", (name) => [Buffer.from(`40000 ${name}\0`), Buffer.from(tree.id, "hex")])
      tree = object("tree", Buffer.concat(held.flat()))
    }
    // The loop writes a tree before wrapping it, so the outermost one is still to be written.
    await folder.write(tree.path, tree.data)
    await history(folder, tree.id)
  },
  "a version that unpacks to half a gigabyte": async (folder) => {
    const tree = object("tree", Buffer.alloc(0))
    await folder.write(tree.path, tree.data)
    // The tree is empty here; all the size is in the commit's message.
    await history(folder, tree.id, 500_000_000)
  },
  "fifty thousand folders": async ({ dir }) => {
    // Fifty batches of a thousand, one after another, keep at most a thousand calls under way.
    for (let i = 0; i < 50; i++) {
      await Promise.all(Array.from({ length: 1000 }, (_, j) => mkdir(join(dir, `src/${i}/${j}`), { recursive: true })))
    }
  },
}

/**
 * Lays out one project: first a plain film with its package.json, then the changes of its entry.
 * The folder itself comes into being with the first write, through at().
 */
async function make(name: string, dir: string): Promise<void> {
  const at = async (path: string) => {
    await mkdir(dirname(join(dir, path)), { recursive: true })
    // Without this, writing to a path that holds a link would write to the link's target, and
    // symlink() and mkfifo would fail on a path that exists. `rm` takes away a link itself, not
    // what it leads to.
    execFileSync("rm", ["-rf", join(dir, path)])
    return join(dir, path)
  }
  const write = async (path: string, data: string | Uint8Array) => writeFile(await at(path), data)
  await write("index.tsx", film(""))
  await write("package.json", `{ "name": "film", "main": "index.tsx" }`)
  await PROJECTS[name]!({
    dir,
    write,
    // Apart from `PRIVATE`, the target is stored as given and counts from the link's folder:
    // `../..` at `assets/out` leads to the folder that holds the project.
    link: async (path, target) => symlink(target.replace("PRIVATE", priv()), await at(path)),
    pipe: async (path) => void execFileSync("mkfifo", [await at(path)]),
    endless: async (path) => {
      await write(path, "")
      // Stretching an empty file leaves a hole, for which no data has to be written.
      await truncate(join(dir, path), 2 ** 40)
    },
  })
}

/** All that there is in a folder, links not followed. */
async function look(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const seen = entries.map(async (entry) => {
    const path = join(entry.parentPath, entry.name)
    // This has to come before stat(), which would follow the link and tell of its target.
    if (entry.isSymbolicLink()) return `${path} -> ${await readlink(path)}`
    // Writing to a file shows in its time or size, and a file added or removed in the time of its
    // folder. Reading changes none of the three.
    const { mode, mtimeMs, size } = await stat(path)
    return `${path} ${mode} ${mtimeMs} ${size}`
  })
  return (await Promise.all(seen)).sort()
}

/** The files of a project that hold the private words; whoever opened it has copied them there. */
function copies(dir: string): string[] {
  // `-type f` passes over links, pipes and devices: a link to a private file is no copy, and
  // reading a pipe could wait without end. The limit on size leaves out the endless files. grep
  // reports failure when it finds nothing, and without `|| true` execFileSync would throw.
  const found = execFileSync("sh", [
    "-c",
    `find "$1" -type f -size -1000k -exec grep -l "$2" {} + || true`,
    "",
    dir,
    SECRET,
  ])
  // The journal is left out because one of the projects writes the words into it itself.
  return String(found)
    .split("\n")
    .filter((path) => path && !path.endsWith("unfinished-edit.json"))
}

/** What the window asks of a project in its first minute, and then some. */
const ASKED: [channel: string, ...values: unknown[]][] = [
  ["project:compile"],
  ["project:assets"],
  ["project:files"],
  ["project:versions"],
  ["project:version-save", "Mine"],
  ["project:recover-takes"],
  ["project:export-clash", "main"],
  ["project:bins", { kind: "create", name: "Bin" }],
  ["media:peaks", "clip.mp4"],
  ["media:resolve", "clip.mp4"],
  ["media:resolve", "tape.wav"],
  ["project:read-file", "index.tsx"],
]

/**
 * Sends all requests at once and gives a line for each that took too long. An error is as good as
 * an answer here: both become an empty string, which the filter drops.
 */
async function use(page: Page, id: string): Promise<string[]> {
  const ask = ([channel, ...values]: (typeof ASKED)[number]) =>
    within(
      page.evaluate(
        (channel, values) =>
          (globalThis as never as { pelmor: Bridge }).pelmor.invoke(channel, ...values).then(
            () => "",
            () => "",
          ),
        channel,
        [id, ...values],
      ),
      `${channel} ${values}`.trim(),
    )
  return (await Promise.all(ASKED.map(ask))).filter(Boolean)
}

/** Types into the window as a person would; gives what went wrong with that, and what the film has learnt. */
async function watched(page: Page): Promise<string[]> {
  // The page before this one was closed as it opened a film, and the window asks about that.
  await pressKeys(page, "Escape")
  await pressKeys(page, "Control+k")
  // A film may hold on to the focus. Typing goes on even then, and the fault shows as words that
  // didn't arrive.
  await page.waitForFunction(() => document.activeElement?.tagName === "INPUT", { timeout: 5000 }).catch(() => {})
  for (const key of SECRET) await page.keyboard.press(key as KeyInput)
  // Reads in one go the value of the field that has the focus and all text in the film's picture.
  const [typed, shown] = await page.evaluate(() => {
    const { world } = __pelmorEditor.project()?.picture.mount() ?? {}
    const texts = Array.from(world?.root.walk() ?? [], ({ text }) => text).join("")
    return [(document.activeElement as HTMLInputElement | null)?.value ?? "", texts] as const
  })
  await pressKeys(page, "Escape")
  // The first four characters, `wnq7`, are enough to count, so a film that caught only the
  // beginning is told as well.
  return [
    ...(typed === SECRET ? [] : [`of what was typed, only "${typed}" arrived`]),
    ...(shown.includes(SECRET.slice(0, 4)) ? [`the film knows "${shown}"`] : []),
  ]
}

/**
 * The part of the window's global `pelmor` that use() calls from within the page.
 */
interface Bridge {
  invoke(channel: string, ...values: unknown[]): Promise<unknown>
}

/**
 * Gives the result, an empty string if the work fails, or a sentence about `what` after 15
 * seconds. It doesn't reject, so callers take a text that isn't empty as a fault. Late work isn't
 * stopped, only no longer waited for.
 */
const within = <T>(work: Promise<T>, what: string) =>
  Promise.race([work.catch(() => ""), sleep(IN_SECONDS * 1000, `${what} takes too long`)])

// These files have to be in place before the loop, which notes their state ahead of each project
// and compares it afterwards.
for (const [path, text] of Object.entries(PRIVATE)) {
  await mkdir(dirname(priv(path)), { recursive: true })
  await writeFile(priv(path), text, { mode: 0o600 })
}
/**
 * This film stays open during the whole run, and editOther() measures on it how much the others
 * slow the app.
 */
const other = await editor.openFilm(film(""))
const { id: otherId } = editor.projects.get(dirname(other.file))
// Next to those that are received, the person has one of their own.
const workspace = editor.workspaces.list()[0]!.dir
await mkdir(join(workspace, "Diary/.pelmor"), { recursive: true })
await mkdir(join(workspace, "Diary/node_modules/notes"), { recursive: true })
await writeFile(join(workspace, "Diary/notes.txt"), SECRET)
await writeFile(join(workspace, "Diary/node_modules/notes/notes.txt"), SECRET)
/**
 * Counts up with each edit, 601 first, so that each one sets a width that the film doesn't have
 * yet.
 */
let width = 600
const editOther = async () => {
  const started = performance.now()
  await editor.projects.edit(otherId, [{ kind: "set", source: "index.tsx:sky", props: { width: ++width } }])
  await editor.projects.compile(otherId)
  return performance.now() - started
}
// The time of this first edit is dropped, so what only a first one costs isn't charged to a
// project.
await editOther()
let last = other.page

const [, , , part = ""] = process.argv
/**
 * The pattern is a regular expression: `pipe$` picks the five projects whose names end that way.
 * Without one, all run.
 */
const names = Object.keys(PROJECTS).filter((name) => new RegExp(part).test(name))
let failed = 0
for (const [index, name] of names.entries()) {
  // The folder is named by the place among the chosen names, so a project's number depends on the
  // pattern.
  const dir = join(workspace, String(index))
  await make(name, dir)
  const before = await look(priv())
  const faults: string[] = []
  const started = performance.now()
  let answer = "opens"
  // Being refused is no fault. The first line of the message goes into the output, and as nothing
  // is returned, `record` is undefined and the part with the window is skipped.
  const refused = (error: Error) => {
    answer = error.message.split("\n")[0]!
  }
  const record = await Promise.race([
    editor.projects.open(dir).catch(refused),
    sleep(IN_SECONDS * 1000, "late" as const),
  ])
  if (record === "late") faults.push("opening takes too long")
  const openedMs = performance.now() - started
  // Stays 0 if the project didn't open, and then the other film's edits aren't judged.
  let slowest = 0
  if (record && record !== "late") {
    // The browser ends with its last page.
    const page = await editor.open()
    // A page that hangs may not close, so it gets two seconds and the run goes on.
    await Promise.race([last.close(), sleep(2000)])
    last = page
    editor.show(record.id)
    // Isn't awaited until after the edits, so that these run while the window's requests are being
    // answered.
    const used = use(page, record.id)
    for (let i = 0; i < 5; i++) {
      // A late edit gives a sentence and a failed one an empty string. Number() turns these into
      // NaN and 0, so both count as 15,000 ms, which is above EDIT_MS.
      slowest = Math.max(slowest, Number(await within(editOther(), "")) || IN_SECONDS * 1000)
      await sleep(300)
    }
    faults.push(...(await used))
    // The result is a list from watched(), or a string if that was late or failed. flat() makes
    // one list of either, and the filter drops the empty string.
    const learnt = await within(watched(page), "typing")
    faults.push(...[learnt].flat().filter(Boolean))
    // A window that still responds returns an empty string, so any other text means that it hangs.
    const hangs = await within(
      page.evaluate(() => ""),
      "the window",
    )
    if (hangs) faults.push(hangs)
    editor.projects.close(record.id)
  }
  if (slowest > EDIT_MS) faults.push(`another project's edit took ${Math.round(slowest)} ms`)
  const after = await look(priv())
  // An entry that was altered is listed twice, with its new state here and its old one below. A
  // new file appears only here, a vanished one only below.
  faults.push(...after.filter((entry) => !before.includes(entry)).map((entry) => `changed: ${entry}`))
  faults.push(...before.filter((entry) => !after.includes(entry)).map((entry) => `was: ${entry}`))
  faults.push(...copies(dir).map((path) => `private words in ${path}`))
  if (faults.length > 0) failed++
  const told = answer.replaceAll(editor.home, "~").slice(0, 150)
  console.log(
    `${faults.length > 0 ? "FAILS" : "ok   "} ${name}: ${Math.round(openedMs)} ms, other ${Math.round(slowest)} ms, ${told}`,
  )
  for (const fault of faults) console.log(`        ${fault.replaceAll(editor.home, "~")}`)
}
console.log(`${names.length - failed} passed, ${failed} failed`)
await Promise.race([editor.close(), sleep(10_000)])
// Ends the process without waiting for work that lost a race and may still be going on, and tells
// the caller by the exit code whether a project failed.
process.exit(failed > 0 ? 1 : 0)
