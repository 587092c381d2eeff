import { execFile } from "node:child_process"
import { mkdir, readdir, readFile, symlink, writeFile } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { VISUAL_TAGS } from "../../runtime/scene/tags"
import { startTestApp, type TestApp } from "../ipc/test-app"
import { ffmpeg } from "../media/ffmpeg"
import { ensureTypes } from "../projects/new/element-types"
import { TSCONFIG } from "../projects/new/starter"

// The examples of the handbook that agents read, as agents would run them. A block that begins with an element is part
// of a scene, one that exports a component is a project, and one that begins with a file's name lies beside it.

const DOCS = "resources/docs"

/** So long has each part the scene to itself, in seconds. */
const TURN = 10
/** When examples are looked at: their entrances are over, their exits are not. */
const LOOK_AT = 1.2

interface Example {
  /** The text that it stands in and its line there. */
  name: string
  code: string
}

let on: TestApp
let folder: string
let examples: Example[]

beforeAll(async () => {
  on = await startTestApp({ dialogs: {} as never, system: {} as never }, resolve("dist"))
  folder = join(on.home, "handbook")
  examples = await readExamples()
  await makeMedia()
})
afterAll(() => on.close())

async function readExamples(): Promise<Example[]> {
  const files = (await readdir(DOCS, { recursive: true })).filter((file) => file.endsWith(".md")).sort()
  const read = files.map(async (file) => {
    const text = await readFile(join(DOCS, file), "utf8")
    return Array.from(text.matchAll(/^```tsx\n(.*?)^```$/gms), ({ 1: code, index }) => ({
      name: `${file.slice(0, -3)}-${text.slice(0, index).split("\n").length}`,
      code: code!,
    }))
  })
  return (await Promise.all(read)).flat()
}

const parts = () => examples.filter(({ code }) => code.startsWith("<"))
const films = () => examples.filter(({ code }) => /^export default/m.test(code))

test("x", async () => {
  let t = performance.now()
  const lap = (s: string) => {
    const n = performance.now()
    console.log(s, Math.round(n - t))
    t = n
  }
  const project = await partsProject()
  lap("open")
  await on.app.ensureCompiles(project)
  lap("compile")
  const times = parts().map((_, i) => i * TURN + LOOK_AT)
  const { images } = await on.app.worker.call<any>("capture", { projectId: project, id: "main", times, separate: true })
  lap("capture")
  await mkdir("/tmp/handbook/out", { recursive: true })
  for (const [i, { png }] of images.entries())
    await writeFile(`/tmp/handbook/out/${parts()[i]!.name.replaceAll("/", "_")}.png`, png)
  const { issues } = await on.app.worker.call<any>("check", { projectId: project, id: "main" })
  lap("check")
  console.log(JSON.stringify(issues, null, 1))
  for (const { name, code } of films()) {
    try {
      const dir = join(folder, name)
      await write(join(name, "index.tsx"), code)
      for (const o of examples) {
        const m = /^\/\/ (\S+\.tsx?)\n/.exec(o.code)
        if (m && dirname(o.name) + o.name.replace(/-\d+$/, "") === dirname(name) + name.replace(/-\d+$/, ""))
          await write(join(name, m[1]!), o.code)
      }
      await symlink(join(folder, "assets"), join(dir, "assets"))
      const { id } = await on.app.projects.open(dir)
      await on.app.ensureCompiles(id)
      const { images } = await on.app.worker.call<any>("capture", {
        projectId: id,
        id: "main",
        times: [LOOK_AT],
        separate: true,
      })
      await writeFile(`/tmp/handbook/out/${name.replaceAll("/", "_")}.png`, images[0].png)
      const { issues } = await on.app.worker.call<any>("check", { projectId: id, id: "main" })
      lap(name + JSON.stringify(issues, null, 1))
    } catch (e) {
      console.log(name, e)
    }
  }
  await write("tsconfig.json", JSON.stringify(TSCONFIG))
  await ensureTypes(folder, resolve("resources/jsx-types"))
  await symlink(resolve("node_modules"), join(folder, "node_modules"))
  const findings = await new Promise((tell) =>
    execFile(process.execPath, [resolve("node_modules/typescript/bin/tsc"), "-p", folder], (_, out) => tell(out)),
  )
  lap("tsc " + findings)
}, 600_000)

async function partsProject() {
  const all = parts()
  for (const { name, code } of all) await write(`${name}.tsx`, `export default () => <>\n${code}</>\n`)
  await write(
    "index.tsx",
    `
${all.map(({ name }, i) => `import P${i} from "./${name}"`).join("\n")}
const parts = [${all.map((_, i) => `P${i}`)}]
export default function Handbook() {
  return <stage><scene id="main" width={1920} height={1080} fill="#0f172a">
    {parts.map((Part, i) => <group id={\`part-\${i}\`} start={i * ${TURN}} end={i * ${TURN} + ${TURN}}><Part /></group>)}
  </scene></stage>
}
`,
  )
  return (await on.app.projects.open(folder)).id
}

async function write(file: string, text: string): Promise<void> {
  const path = join(folder, file)
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, text)
}

const SPOKEN = "We start at dawn. The dough has rested since Friday, and nobody talks before the first coffee!"

async function makeMedia() {
  const assets = join(folder, "assets")
  await mkdir(assets, { recursive: true })
  const at = (n: string) => join(assets, n)
  const noise = "anoisesrc=d=12:c=pink:r=48000:a=0.5:seed=7,volume='0.2+0.8*gt(mod(t*1.7,1),0.4)':eval=frame"
  await Promise.all([
    ffmpeg([
      "-f",
      "lavfi",
      "-i",
      "gradients=s=960x540:r=30:d=12:c0=#334155:c1=#0ea5e9:c2=#1e293b:n=3:speed=0.02:seed=3",
      "-f",
      "lavfi",
      "-i",
      noise,
      "-c:v",
      "libx264",
      "-preset",
      "ultrafast",
      "-pix_fmt",
      "yuv420p",
      "-c:a",
      "aac",
      at("talk.mp4"),
    ]),
    ffmpeg(["-f", "lavfi", "-i", noise, "-ss", "0.75", at("mic.wav")]),
    ffmpeg(["-f", "lavfi", "-i", "sine=f=220:d=20", at("music.mp3")]),
    ffmpeg([
      "-f",
      "lavfi",
      "-i",
      "mandelbrot=s=1600x900:start_scale=0.004:start_x=-0.743:start_y=0.131",
      "-frames:v",
      "1",
      at("forest.jpg"),
    ]),
    ffmpeg([
      "-f",
      "lavfi",
      "-i",
      "gradients=s=1600x900:c0=#f97316:c1=#7c3aed:n=2:seed=5",
      "-frames:v",
      "1",
      at("photo.jpg"),
    ]),
    ffmpeg([
      "-f",
      "lavfi",
      "-i",
      "color=white:s=320x360,format=rgba,geq=r=255:g=255:b=255:a='255*lt(hypot(X-160,Y-180),110)'",
      "-frames:v",
      "1",
      at("circle.png"),
    ]),
  ])
  const words = SPOKEN.split(" ").map((text, i) => ({ text, start: 0.2 + i * 0.35, end: 0.5 + i * 0.35 }))
  await writeFile(at("talk.json"), JSON.stringify({ segments: [{ text: SPOKEN, words }] }))
  const { FILES } = await import("../../renderer/host/lottie/test-files")
  await writeFile(at("spinner.json"), FILES["sliding.json"]!)
}
