// What the main process holds after 10 exports, and after 100 of them. It runs the built app: `node build.mjs` comes
// first.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { startApp } from "./apps/running-app"

/**
 * Must stay in rising order: the last entry is also the number of exports to run, and the final
 * ratio takes the second entry as its base, which its text calls 10.
 */
const LOOK_AFTER = [1, 10, 25, 50, 75, 100]

const { client, home, pid, stop } = await startApp("--hidden")
const dir = join(home, "film")
await mkdir(dir)
await client.callTool({ name: "open", arguments: { dir } })
const source = ["-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=30:d=20", "-f", "lavfi", "-i", "sine=d=20"]
await ffmpeg([...source, "-pix_fmt", "yuv420p", "-preset", "ultrafast", join(dir, "a.mp4")])
await writeFile(
  join(dir, "index.tsx"),
  `export default () => (
    <stage>
      <scene id="main" width={1920} height={1080} fill="#123">
        <video src="a.mp4" width={1920} height={1080} end={0.4} />
        <text x={100} y={100} fontSize={80} color="#fff" end={0.4}>Once more</text>
      </scene>
    </stage>
  )`,
)

const held: number[] = []
for (let done = 1; done <= LOOK_AFTER.at(-1)!; done++) {
  // The same scene is exported every time, so overwrite lets later rounds replace the earlier
  // result.
  const order = { projectId: "film", id: "main", overwrite: true, loudness: null }
  const answer = await client.callTool({ name: "export", arguments: order }, undefined, { timeout: 600_000 })
  // A tool can report failure in its answer instead of throwing. Without this check a failed
  // export would count as done and make the memory figures meaningless.
  if (answer.isError) throw new Error(JSON.stringify(answer.content))
  if (!LOOK_AFTER.includes(done)) continue
  held.push(await megabytesOf(pid))
  console.log(`${String(done).padStart(4)} exports: ${held.at(-1)!.toFixed(0)} MB`)
}
await stop()
console.log(`${(held.at(-1)! / held[1]!).toFixed(2)} times as much after 100 exports as after 10`)

/**
 * Reads the resident set from /proc, so this runs on Linux only. The kernel gives VmRSS in kB:
 * 512000 becomes 500 MB. Only this one process is counted, not its children.
 */
async function megabytesOf(process: number): Promise<number> {
  const status = await readFile(`/proc/${process}/status`, "utf8")
  return Number(/^VmRSS:\s*(\d+)/m.exec(status)![1]) / 1024
}
