// Edits a film with the same keys, clicks and drags at any speed: once slowly, and once as fast as hands that know the way.
// The source, the playhead and the selection have to be the same at the end.

import { link, mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { KeyInput, Page } from "puppeteer-core"
import { pressKeys, startTestEditor } from "./test-editor"

declare global {
  /** How many keys that mean nothing the page has answered. */
  var answered: number
}

export interface TestHands {
  page: Page
  /**
   * Opens a film of its own and does all that in it: "q", "Control+b", "click 3.2 v", "drag 3.2 v by 1.4", "type 0.5 in
   * Opacity", "menu 3.2 v". Seconds stand for places on the rows v, a, t and ruler. Without a pace, each waits for the last.
   */
  play(inputs: readonly string[], paceMs?: number): Promise<End>
  close(): Promise<void>
}

/** What a film came to. Ids that edits gave are counted. */
export interface End {
  source: string
  view: string
  /** What is left of it all once it was undone. */
  undone: string
}

interface Options {
  clips?: number
  /** The main process answers each call that much later. */
  lateMs?: number
}

const VIDEO = ["-f", "lavfi", "-i", "testsrc2=s=320x180:r=25:d=40", "-f", "lavfi", "-i", "sine=440:d=40", "-pix_fmt", "yuv420p", "-shortest"] // biome-ignore format: one command
const REST_MS = 100
const FIELDS = ["Opacity", "Start", "X"]
/** Keys that write nothing themselves, as they stand among those that do. */
const TYPED: Partial<Record<string, string>> = { "<": "Backspace", ">": "Tab" }

export async function startTestHands({ clips = 8, lateMs = 0 }: Options = {}): Promise<TestHands> {
  const editor = await startTestEditor({
    beforeAnswer: lateMs ? () => sleep(lateMs) : undefined,
    size: { width: 1920, height: 1000 },
  })
  const source = film(clips)
  const { page, file: first } = await editor.openFilm(source, { "talk.mp4": VIDEO })
  const crashes: string[] = []
  page.on("pageerror", (error) => crashes.push(String(error)))
  let films = 0
  let file = first
  let place: Place | undefined
  /** What was sent to the page, which may be busy. */
  let sent: Promise<unknown>[] = []

  /** Nothing is left of the last film, be it history, selection or tool. */
  async function open(): Promise<void> {
    const folder = join(editor.home, `film-${++films}`)
    file = join(folder, "index.tsx")
    await mkdir(join(folder, "assets"), { recursive: true })
    await writeFile(join(folder, "package.json"), `{ "name": "film-${films}", "main": "index.tsx" }`)
    await writeFile(file, source)
    await link(join(first, "../assets/talk.mp4"), join(folder, "assets/talk.mp4"))
    const { id } = await editor.projects.open(folder)
    editor.show(id)
    await page.waitForFunction(isOpen, {}, id)
    // The same scale for long films: only their beginning is cut.
    for (let shown = clips * 2; shown > 30; shown /= 1.5) await pressKeys(page, "=")
    await sleep(300)
    place ??= await look(page)
    await click(...at(5, "v"))
    await settled()
    await pressKeys(page, "Control+c")
    await settled()
  }

  const at = (time: number, row: string): [number, number] => [
    place!.left + time * place!.second,
    place!.rows[row as keyof Place["rows"]],
  ]

  // The page hears of the mouse by another way than of keys, so only that is waited for.
  async function click(x: number, y: number): Promise<void> {
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.up()
  }

  async function drag([x, y]: [number, number], seconds: number): Promise<void> {
    await page.mouse.move(x, y)
    await page.mouse.down()
    for (let i = 1; i <= 5; i++) {
      await page.mouse.move(x + (seconds * place!.second * i) / 5, y)
      await sleep(8)
    }
    await page.mouse.up()
  }

  async function put(input: string): Promise<void> {
    const [what, where = "", row = "", field = "", by = ""] = input.split(" ")
    if (what === "click") await click(...at(Number(where), row))
    else if (what === "menu") await page.mouse.click(...at(Number(where), row), { button: "right" })
    else if (what === "drag") await drag(at(Number(where), row), Number(by))
    else if (what === "type") {
      await click(...place!.fields[field]!)
      for (const key of [...where, "Enter"]) sent.push(pressKeys(page, TYPED[key] ?? key))
    } else {
      const held = input.split("+") as KeyInput[]
      const last = held.pop()!
      for (const key of held) sent.push(page.keyboard.down(key))
      sent.push(page.keyboard.down(last), page.keyboard.up(last))
      for (const key of held.reverse()) sent.push(page.keyboard.up(key))
    }
  }

  /** Waits until the film shows what was done, and then as long as slow hands rest. */
  async function settled(): Promise<void> {
    await Promise.all(sent)
    sent = []
    await untilAnswered(page)
    const state = async () => (await page.evaluate(stateOf)) + (await readFile(file, "utf8"))
    let last = ""
    for (let now = await state(); now !== last; now = await state()) {
      last = now
      await sleep(REST_MS)
    }
  }

  return {
    page,
    async play(inputs, paceMs) {
      await open()
      for (const input of inputs) {
        await put(input)
        if (paceMs === undefined) await settled()
        else if (paceMs > 0) await sleep(paceMs)
      }
      await settled()
      const end = { source: plain(await readFile(file, "utf8")), view: await page.evaluate(viewOf) }
      await page.evaluate(undoAll)
      await settled()
      if (crashes.length > 0) throw new Error(crashes.join("\n"))
      const undone = await readFile(file, "utf8")
      return { ...end, undone: undone === source ? "" : undone }
    },
    close: () => editor.close(),
  }
}

/** Waits until the page has answered all keys and presses, and what they asked for is there. */
export async function untilAnswered(page: Page): Promise<void> {
  // A key that means nothing is answered after all before it.
  const before = await page.evaluate(() => {
    if (globalThis.answered === undefined) addEventListener("keydown", ({ key }) => key === "F13" && answered++)
    globalThis.answered ??= 0
    return answered
  })
  await page.keyboard.press("F13")
  await page.waitForFunction((before) => answered > before, {}, before)
}

function film(count: number): string {
  const shots = Array.from({ length: count }, (_, i) => {
    const start = i * 2 + (i > 5 ? 1 : 0)
    return `<video id="v${i}" src="talk.mp4" start={${start}} end={${start + 2}} sourceIn={${(i % 8) * 3 + 1}} width={1280} height={720} />`
  })
  return `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fps={25}>
      ${shots.join("\n      ")}
      <text id="t0" start={1} end={5} x={100} fontSize={60}>One</text>
      <text id="t1" start={6} end={9} x={100} fontSize={60}>Two</text>
    </scene>
  </stage>
)
`
}

function isOpen(id: string): boolean {
  const project = __pelmorEditor.project()
  if (project?.id !== id || !project.picture.duration()) return false
  const { scene, spans } = project.picture
  return [...scene()!.walk()].every((node) => !spans()?.get(node)?.pending)
}

async function stateOf(): Promise<string> {
  const project = __pelmorEditor.project()!
  await project.edits.caughtUp()
  return `${project.picture.mount()!.world.root.uid} ${project.edits.undoState().steps.length}`
}

function undoAll(): Promise<void> {
  const { edits } = __pelmorEditor.project()!
  return edits.jump(-edits.undoState().steps.length)
}

function viewOf(): string {
  const { playhead, selection, tools } = __pelmorEditor.project()!
  return `${playhead.time().toFixed(2)} s, ${selection.sources().length} selected, ${tools.tool()} tool`
}

/** Where the first clip begins, how wide a second is, and where rows and fields lie. They are the same for each film. */
interface Place {
  left: number
  second: number
  rows: Record<"v" | "a" | "t" | "ruler", number>
  fields: Record<string, [x: number, y: number]>
}

async function look(page: Page): Promise<Place> {
  const boxOf = (tip: string) =>
    page.$$eval(
      '[aria-label="Timeline"] [data-tip$="s"]',
      (all, tip) =>
        all
          .filter((clip) => (clip as HTMLElement).dataset.tip!.startsWith(tip))
          .map((clip) => clip.getBoundingClientRect().toJSON() as DOMRect),
      tip,
    )
  const [[v, a], [t]] = [await boxOf("talk.mp4  0.00-2.00s"), await boxOf("One")]
  // Below the names and the lines of volume.
  const within = ({ y, height }: DOMRect) => y + height * 0.7
  const ruler = await page.$eval('[aria-label="Timeline"] time[style]', (label) => label.getBoundingClientRect().y + 4)
  await page.mouse.click(v!.x + v!.width / 2, within(v!))
  await sleep(500)
  const fields: Place["fields"] = {}
  for (const name of FIELDS) {
    fields[name] = await page.$eval(`[aria-label="Properties"] [aria-label="${name}"]`, (field) => {
      const { x, y } = field.getBoundingClientRect()
      return [x + 12, y + 8] as [number, number]
    })
  }
  return { left: v!.x, second: v!.width / 2, rows: { v: within(v!), a: within(a!), t: within(t!), ruler }, fields }
}

function plain(text: string): string {
  const ids = [...new Set(Array.from(text.matchAll(/ id="([a-z0-9]{6})"/g), ([, id]) => id))]
  return text.replace(/(?<= id=")[a-z0-9]{6}(?=")/g, (id) => `new${ids.indexOf(id) + 1}`)
}

const KEYS =
  "ArrowRight Shift+ArrowRight Shift+ArrowRight Shift+ArrowLeft ArrowUp ArrowDown ArrowDown i o x q q w w v b c n " +
  "Control+b Control+b Delete Delete Shift+Delete Control+c Control+v Control+d Control+z Control+z Control+y ; ' m"

/** What somebody who cuts might do next, four to eight of it. */
export function randomInputs(random: () => number): string[] {
  const pick = <One>(from: readonly One[]) => from[Math.floor(random() * from.length)]!
  const time = () => (random() * 15).toFixed(2)
  const by = (seconds: number) => ((random() * 2 - 1) * seconds).toFixed(2)
  const edge = () => (2 * Math.ceil(random() * 5) + pick([-0.08, 0.08])).toFixed(2)
  const other = [
    ...["v", "v", "a", "t", "ruler", "ruler"].map((row) => () => `click ${time()} ${row}`),
    ...["v", "t"].map((row) => () => `drag ${time()} ${row} by ${by(2)}`),
    () => `drag ${edge()} v by ${by(1)}`,
    () => `type ${pick(["0.5", "0.2"])} in Opacity`,
    () => `type ${pick(["3", "7"])} in Start`,
    () => `type ${pick(["40", "90", "4<7", "5>9"])} in X`,
  ]
  return Array.from({ length: 4 + Math.floor(random() * 5) }, () =>
    random() < 0.62 ? pick(KEYS.split(" ")) : pick(other)(),
  )
}
