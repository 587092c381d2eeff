// Frames per second of whole exports at 1080p, from a project's source to the finished file, beside ffmpeg alone, told
// the same, on the very frames that were drawn. The two take turns, and the best round of each counts.
// It runs the built app: `node build.mjs` comes first.
import { spawn } from "node:child_process"
import { once } from "node:events"
import { createWriteStream } from "node:fs"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { App } from "../src/main/app"
import { exportScene } from "../src/main/export-scene"
import { installIpc } from "../src/main/ipc/install-ipc"
import { videoEncoder } from "../src/main/media/export/codec/choose-encoder"
import { encoderArgs } from "../src/main/media/export/encoder-args"
import { ffmpeg, ffmpegPath } from "../src/main/media/ffmpeg"
import { installSandboxProtocol } from "../src/main/windows/sandbox"
import type { ExportPlan } from "../src/shared/export/plan"
import { normalizeExport } from "../src/shared/export/settings"
import { createShell } from "../src/shell"
import { bestRates } from "./measure"

const SECONDS = 6
const ROUNDS = 3

const SCENES = {
  light: `
    <rect x={time() * 200} y={620} width={300} height={300} fill="#f0a82a" cornerRadius={40} rotation={time() * 40} end={${SECONDS}} />
    <text x={160} y={160} fontSize={120} fontWeight={700} color="#ffffff" end={${SECONDS}}>
      A light scene
      <animation type="slideUp" duration={1} />
    </text>
    <text x={160} y={340} fontSize={48} color="#9ab" end={${SECONDS}}>{time().toFixed(1)} seconds in</text>`,
  "two videos": `
    <video src="a.mp4" end={${SECONDS}} />
    <video src="b.mp4" x={1200} y={600} width={640} height={360} end={${SECONDS}} />`,
}

// The app says a lot about each export.
const print = console.log
console.log = console.warn = () => {}

const folder = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
// What a person keeps in their home folder stays as it is.
process.env.HOME = folder
const dist = resolve("dist")
const userData = join(folder, "profile")
const files = { indexFile: join(dist, "renderer/index.html"), bridgeFile: join(dist, "preload.js") }
const shell = createShell({ profile: userData, ...files, args: [] })
const app = new App(shell, { version: "0", userData, dist, args: ["--hidden"] })
await shell.start()
await app.projects.load()
app.installProtocol()
installSandboxProtocol(shell.schemes, dist)
installIpc(app)

for (const [name, elements] of Object.entries(SCENES)) {
  const { id, dir } = await makeProject(name, elements)
  const raw = join(folder, "frames.raw")
  const plan = await record(id, raw)
  const encoder = await videoEncoder("avc")
  const alone = async () => {
    const args = encoderArgs(plan, normalizeExport(), encoder, undefined, join(folder, "alone.mp4"))
    const child = spawn("sh", ["-c", `cat "$0" | "$@"`, raw, ffmpegPath(), "-loglevel", "error", ...args])
    await once(child, "close")
  }
  const [ours, theirs] = await bestRates(plan.frames, ROUNDS, [() => render(id), alone])
  const share = Math.round((100 * ours) / theirs)
  print(
    `${name.padEnd(12)} ${ours.toFixed(1)} frames/s exported, ${theirs.toFixed(1)} by ${encoder.name} alone: ${share} %`,
  )
  await rm(dir, { recursive: true })
}

await app.shutdown()
await shell.stop()
await rm(folder, { recursive: true, force: true })

async function makeProject(name: string, elements: string) {
  const dir = join(folder, "projects", name)
  await mkdir(dir, { recursive: true })
  for (const [file, colours] of [
    ["a.mp4", "testsrc2"],
    ["b.mp4", "mandelbrot"],
  ] as const) {
    const source = ["-f", "lavfi", "-i", `${colours}=s=1920x1080:r=30`, "-t", String(SECONDS)]
    if (elements.includes(file)) await ffmpeg([...source, "-pix_fmt", "yuv420p", join(dir, file)])
  }
  await writeFile(
    join(dir, "index.tsx"),
    `import { useTicker } from "@pelmor/jsx"
     export default function Film() {
       const { time } = useTicker()
       return <stage><scene id="main" width={1920} height={1080} fill="#123" fps={30}>${elements}</scene></stage>
     }`,
  )
  return app.projects.open(dir)
}

async function render(project: string): Promise<void> {
  await (await exportScene(app, project, "main", "film.mp4", { replace: true })).finished
}

/** Exports once and keeps the frames as they came. */
async function record(project: string, path: string): Promise<ExportPlan> {
  const { exporter } = app
  const { beginExport, writeFrame } = exporter
  const kept = createWriteStream(path)
  let plan: ExportPlan | undefined
  exporter.beginExport = (id, drawn) => {
    plan = drawn
    return beginExport.call(exporter, id, drawn)
  }
  exporter.writeFrame = async (id, frame, index) => {
    if (!kept.write(frame)) await once(kept, "drain")
    return writeFrame.call(exporter, id, frame, index)
  }
  await render(project)
  Object.assign(exporter, { beginExport, writeFrame })
  kept.end()
  await once(kept, "close")
  return plan!
}
