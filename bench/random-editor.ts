// Cuts random films in the real window as people do, with keys and the mouse, while somebody else writes in the source.
// After each edit no picture and no sound may be gone that it didn't name, and its undo gives back the same bytes.
// `node bench/run.mjs random-editor [seed] [minutes]`; the same seed makes the same edits.

import { readFile, writeFile } from "node:fs/promises"
import { setTimeout as sleep } from "node:timers/promises"
import { pressKeys, startTestEditor } from "../src/renderer/editor/window/test-editor"
import { untilAnswered } from "../src/renderer/editor/window/test-hands"
import { missing, moved } from "./random/compare"
import { type Played, playedIn, selectedIn } from "./random/played"
import { randomFilm, randomly } from "./random/random-film"

const [seed = 1, minutes = 5] = process.argv.slice(3).map(Number)
const EDITS_A_FILM = 25

const video = (picture: string, pitch: number) =>
  ["-f", "lavfi", "-i", `${picture}=s=320x180:r=30:d=20`, "-f", "lavfi", "-i", `sine=${pitch}:d=20`, "-pix_fmt", "yuv420p", "-shortest"] // biome-ignore format: short
const editor = await startTestEditor()
const { page, file } = await editor.openFilm(randomFilm(randomly(seed)), {
  "talk.mp4": video("testsrc2", 440),
  "city.mp4": video("smptebars", 880),
  "song.wav": ["-f", "lavfi", "-i", "sine=220:d=60"],
})
await page.setViewport({ width: 1440, height: 900 })
const crashes: string[] = []
page.on("pageerror", (error) => crashes.push(String(error)))

/** What an edit may take away. A cut or a group also leaves everything where it plays. */
type Harm = "moves nothing" | "takes nothing" | "takes what is picked" | "takes a range"

interface Edit {
  name: string
  harm: Harm
  run(): Promise<void>
}

const keys = (name: string, harm: Harm, ...presses: string[]): Edit => ({
  name,
  harm,
  run: () => pressKeys(page, ...presses),
})
const KEYS: Edit[] = [
  keys("split", "moves nothing", "Control+b"),
  keys("split all", "moves nothing", "Control+Shift+b"),
  keys("link or unlink", "moves nothing", "Control+l"),
  keys("group", "moves nothing", "Control+g"),
  keys("ungroup", "moves nothing", "Control+Shift+g"),
  keys("duplicate", "takes nothing", "Control+d"),
  keys("copy and paste", "takes nothing", "Control+c", "Control+v"),
  keys("copy and paste insert", "takes nothing", "Control+c", "Control+Shift+v"),
  keys("crossfade", "takes nothing", "Control+t"),
  keys("extend to the playhead", "takes a range", "e"),
  keys("nudge", "takes what is picked", "Alt+ArrowRight"),
  keys("delete", "takes what is picked", "Delete"),
  keys("ripple delete", "takes what is picked", "Shift+Delete"),
]
const TOOLS = { select: "v", ripple: "b", roll: "n", slip: "y", slide: "u" } as const

async function main(): Promise<void> {
  const end = Date.now() + minutes * 60_000
  const counts = { edits: 0, written: 0, faults: 0 }
  const kinds = new Map<string, { edits: number; written: number }>()
  for (let film = seed; Date.now() < end; film++) {
    const random = randomly(film)
    await open(randomFilm(random))
    for (let i = 0; i < EDITS_A_FILM && Date.now() < end; i++) {
      const edit = await nextEdit(random)
      const before = await state()
      const isJoined = random() < 0.1
      const note = `{/* note ${film}-${i} */}`
      const joining = isJoined ? join(note) : undefined
      await edit.run()
      await joining
      await settled()
      const after = await state()
      const kind = edit.name.replace(/ of .*/, "")
      const known = kinds.get(kind) ?? { edits: 0, written: 0 }
      const written = Number(after.source !== before.source)
      kinds.set(kind, { edits: known.edits + 1, written: known.written + written })
      counts.edits++
      counts.written += written
      const faults = faultsOf(edit, before, after)
      if (joining && !after.source.includes(note)) faults.push("the other writer's words are gone")
      if (!joining && after.source !== before.source) faults.push(...(await undoFaults(before.source, after.source)))
      faults.push(...crashes.splice(0))
      if (faults.length === 0) continue
      counts.faults += faults.length
      console.log(
        `\n## film ${film}, edit ${i}: ${edit.name}\n${faults.join("\n")}\n--- picked ${before.picked} at ${before.time}`,
      )
      console.log(changedLines(before.source, after.source))
      await open(before.source)
    }
    console.log(`film ${film}: ${JSON.stringify(counts)}`)
    if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT as `${string}.png` })
  }
  for (const [kind, { edits, written }] of kinds) console.log(`${kind}: ${written} of ${edits} written`)
  await editor.close()
  process.exitCode = counts.faults > 0 ? 1 : 0
}

/** Picks something and a time, and then what to do with it. */
async function nextEdit(random: () => number): Promise<Edit> {
  const pick = <One>(from: readonly One[]) => from[Math.floor(random() * from.length)]!
  await pressKeys(page, "v")
  const clips = await clipBoxes()
  if (random() < 0.1 || clips.length === 0) await pressKeys(page, "Control+a")
  else {
    const clip = pick(clips)
    await press(clip, false)
    if (random() < 0.3) await press(pick(clips), true)
    const [start = 0, end = 0] = clip.tip.match(/[\d.]+(?=-|s$)/g)!.map(Number)
    await page.evaluate((time) => __pelmorEditor.project()!.playback.setTime(time), start + random() * (end - start))
  }
  if (random() < 0.6 || clips.length === 0) return pick(KEYS)
  if (random() < 0.2) return keys("trim to the playhead", "takes a range", pick(["q", "w"]))
  const clip = pick(clips)
  const [tool, key] = pick(Object.entries(TOOLS))
  const isEdge = tool !== "slip" && tool !== "slide" && (tool !== "select" || random() < 0.5)
  const x = isEdge ? pick([clip.x + 3, clip.x + clip.width - 3]) : clip.x + clip.width / 2
  const [dx, dy] = [(random() - 0.5) * 300, !isEdge && tool === "select" && random() < 0.4 ? pick([-50, 50]) : 0]
  return {
    name: `${tool} ${isEdge ? "an edge" : "a clip"} of ${clip.tip} by ${Math.round(dx)}, ${dy}`,
    // What lies beside the clip gives way.
    harm: tool === "roll" || tool === "slide" ? "takes a range" : "takes what is picked",
    async run() {
      await pressKeys(page, key)
      await page.mouse.move(x, clip.y + clip.height * 0.6)
      await page.mouse.down()
      await page.mouse.move(x + dx, clip.y + clip.height * 0.6 + dy, { steps: 6 })
      await page.mouse.up()
      await pressKeys(page, "v")
    },
  }
}

const clipBoxes = () =>
  page.$$eval('[aria-label="Timeline"] [data-tip$="s"]', (clips) =>
    clips.flatMap((clip) => {
      const { x, y, width, height } = clip.getBoundingClientRect()
      const tip = (clip as HTMLElement).dataset.tip!
      const isInView = clip.contains(document.elementFromPoint(x + width / 2, y + height * 0.6))
      return width > 12 && isInView && /\d-\d/.test(tip) ? [{ x, y, width, height, tip }] : []
    }),
  )

async function press(clip: { x: number; y: number; width: number; height: number }, isMore: boolean): Promise<void> {
  if (isMore) await page.keyboard.down("Shift")
  await page.mouse.click(clip.x + clip.width / 2, clip.y + clip.height * 0.6)
  if (isMore) await page.keyboard.up("Shift")
}

/** Somebody else writes into the film while the edit is made. */
async function join(note: string): Promise<void> {
  const source = await readFile(file, "utf8")
  // A scene that all was deleted from closes itself.
  const end = source.includes("</scene>") ? "</scene>" : "</stage>"
  await writeFile(file, source.replace(end, `${note}\n${end}`))
}

/** Waits until all keys are answered, and nothing has come for a while: somebody else writes, too. */
async function settled(): Promise<void> {
  await untilAnswered(page)
  const look = () =>
    page.evaluate(async () => {
      const project = __pelmorEditor.project()!
      await project.edits.caughtUp()
      return `${project.picture.mount()!.world.root.uid} ${project.edits.undoState().steps.length}`
    })
  let last = ""
  for (let now = await look(); now !== last; now = await look()) {
    last = now
    await sleep(350)
  }
}

async function open(source: string): Promise<void> {
  const shown = () => page.evaluate(() => __pelmorEditor.project()!.picture.mount()!.world.root.uid)
  const before = await shown()
  if ((await readFile(file, "utf8")) === source) return
  await writeFile(file, source)
  while ((await shown()) === before) await sleep(50)
  // The second camera lies at the start until its sound is compared.
  await page.waitForFunction(() => {
    const { scene, spans } = __pelmorEditor.project()!.picture
    return [...scene()!.walk()].every((node) => !spans()?.get(node)?.pending)
  })
  await settled()
}

interface State {
  source: string
  played: readonly Played[]
  picked: readonly string[]
  time: number
}

async function state(): Promise<State> {
  return {
    source: await readFile(file, "utf8"),
    played: await page.evaluate(playedIn),
    picked: await page.evaluate(selectedIn),
    time: await page.evaluate(() => __pelmorEditor.project()!.playhead.time()),
  }
}

function faultsOf({ harm }: Edit, before: State, after: State): string[] {
  if (harm === "takes a range") return []
  if (harm === "moves nothing") return moved(before.played, after.played)
  const picked = new Set(harm === "takes nothing" ? [] : [...before.picked, ...after.picked])
  return missing(
    before.played.filter(({ within }) => !within.some((source) => picked.has(source))),
    after.played,
  )
}

async function undoFaults(before: string, after: string): Promise<string[]> {
  const faults: string[] = []
  await pressKeys(page, "Control+z")
  await settled()
  if ((await readFile(file, "utf8")) !== before) faults.push("its undo gives back other bytes")
  await pressKeys(page, "Control+Shift+z")
  await settled()
  if ((await readFile(file, "utf8")) !== after) faults.push("its redo gives back other bytes")
  return faults
}

function changedLines(before: string, after: string): string {
  const [were, are] = [before.split("\n"), after.split("\n")]
  const gone = were.filter((line) => !are.includes(line)).map((line) => `- ${line.trim()}`)
  return [...gone, ...are.filter((line) => !were.includes(line)).map((line) => `+ ${line.trim()}`)].join("\n")
}

await main()
