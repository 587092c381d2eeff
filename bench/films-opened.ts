// What the app holds after 10 films were opened one after another, and after 200: some are looked at, most are left while
// they still load. It shows the built window: `node build.mjs` comes first.
import { copyFile, mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { memoryOf } from "./processes"

const LOOK_AFTER = [10, 50, 100, 150, 200]
/** How long each is on show, in turns. */
const STAYS_MS = [1500, 100, 250, 400]
/** By then all has ended that waits for a next use. */
const RESTS_MS = 45_000

// The app says a lot about each project.
const print = console.log
console.log = console.warn = () => {}

const editor = await startTestEditor()
const film = join(editor.home, "film.mp4")
const source = ["-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=30:d=10", "-f", "lavfi", "-i", "sine=d=10"]
await ffmpeg([...source, "-pix_fmt", "yuv420p", "-preset", "ultrafast", film])
const clip = (i: number) =>
  `<video src="film.mp4" width={1920} height={1080} start={${i}} end={${i + 1}} sourceIn={${i}} />`
const text = `export default () => (
  <stage>
    <scene id="main" width={1920} height={1080}>
      ${Array.from({ length: 6 }, (_, i) => clip(i)).join("\n      ")}
    </scene>
  </stage>
)
`
const open = async (name: string) => {
  const dir = join(editor.home, "films", name)
  await mkdir(join(dir, "assets"), { recursive: true })
  await copyFile(film, join(dir, "assets/film.mp4"))
  await writeFile(join(dir, "index.tsx"), text)
  return (await editor.projects.open(dir)).id
}
const page = await editor.open(await open("0"))
const browser = page.browser().process()!.pid!

const held: number[] = []
for (let opened = 1; opened <= LOOK_AFTER.at(-1)!; opened++) {
  editor.show(await open(String(opened)))
  await sleep(STAYS_MS[opened % STAYS_MS.length]!)
  if (!LOOK_AFTER.includes(opened)) continue
  await sleep(RESTS_MS)
  const [window, all] = [await memoryOf(browser), await memoryOf(process.pid)]
  held.push(all)
  print(`${String(opened).padStart(4)} films: ${mb(all)}, of which the window ${mb(window)}`)
}
print(`${(held.at(-1)! / held[0]!).toFixed(2)} times as much after 200 films as after 10`)
await Promise.race([editor.close(), sleep(10_000)])
process.exit()

function mb(bytes: number): string {
  return `${(bytes / 2 ** 20).toFixed(0)} MB`
}
