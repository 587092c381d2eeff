// What the app holds after 10 films were opened one after another, and after 200: some are looked at, most are left while
// they still load. It shows the built app's own window, so it needs a display: `node build.mjs` comes first, and then
// `xvfb-run -a node bench/run.mjs films-opened`. A number behind the name is where it ends in place of 200.
import { copyFile, mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { startApp } from "./apps/running-app"
import { memoryOf } from "./figures/processes"

const FIRST_LOOK = 10
const LOOKS_EVERY = 50
/** How long each is on show, in turns. */
const STAYS_MS = [1500, 100, 250, 400]
/** By then all has ended that waits for a next use, also the hidden window. */
const RESTS_MS = 90_000

const [, , , last = "200"] = process.argv
const { client, home, pid, stop } = await startApp()
const film = join(home, "film.mp4")
const source = ["-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=30:d=10", "-f", "lavfi", "-i", "sine=d=10"]
await ffmpeg([...source, "-pix_fmt", "yuv420p", "-preset", "ultrafast", film])
const clips = Array.from(
  { length: 6 },
  (_, i) => `<video src="film.mp4" width={1920} height={1080} start={${i}} end={${i + 1}} sourceIn={${i}} />`,
)
const text = `export default () => (
  <stage>
    <scene id="main" width={1920} height={1080}>
      ${clips.join("\n      ")}
    </scene>
  </stage>
)
`

const held: number[] = []
for (let opened = 1; opened <= Number(last); opened++) {
  const dir = join(home, "films", `Film ${opened}`)
  await mkdir(join(dir, "assets"), { recursive: true })
  await copyFile(film, join(dir, "assets/film.mp4"))
  await writeFile(join(dir, "index.tsx"), text)
  await client.callTool({ name: "open", arguments: { dir, show: true } })
  await sleep(STAYS_MS[opened % STAYS_MS.length]!)
  if (opened !== FIRST_LOOK && opened % LOOKS_EVERY !== 0 && opened !== Number(last)) continue
  await sleep(RESTS_MS)
  held.push(await memoryOf(pid))
  console.log(`${String(opened).padStart(4)} films: ${(held.at(-1)! / 2 ** 20).toFixed(0)} MB`)
}
await stop()
console.log(`${(held.at(-1)! / held[0]!).toFixed(2)} times as much after ${last} films as after ${FIRST_LOOK}`)
