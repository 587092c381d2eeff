// Frames per second of whole exports, from a project's source to the finished file, beside ffmpeg alone with the same
// settings on the very frames that were drawn. The two take turns, and the middle one of each counts.
// It runs the built app: `node build.mjs` comes first.
import { cp, mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { startHiddenApp } from "./apps/hidden-app"
import { encoderAlone, exportFilm } from "./figures/encoder-alone"
import { usualRates } from "./figures/measure"

/**
 * Length of the generated videos and the end of every element that sets one. At 30 frames a second
 * it comes to 450 frames.
 */
const SECONDS = 15
const ROUNDS = 7

interface Scene {
  height: 720 | 1080
  elements: string
}

/**
 * Only `SECONDS` is filled in here. The single braces stay in the text as JSX, and their `time` is
 * the one that the component in `makeProject` takes from `useTicker`.
 */
const SHAPES = `
  <rect x={time() * 200} y={420} width={200} height={200} fill="#f0a82a" cornerRadius={40} rotation={time() * 40} end={${SECONDS}} />
  <text x={100} y={100} fontSize={80} fontWeight={700} color="#ffffff" end={${SECONDS}}>
    A plain film
    <animation type="slideUp" duration={1} />
  </text>
  <text x={100} y={220} fontSize={32} color="#9ab" end={${SECONDS}}>{time().toFixed(1)} seconds in</text>`
const GRADE = `<colorGrade exposure={0.4} contrast={20} temperature={15} look="warmFilm" />`

/**
 * The keys are the names to pass on the command line, so those with a space need quotes there.
 * They also name the project folders.
 */
const SCENES: Record<string, Scene> = {
  "one clip": { height: 1080, elements: `<video src="a.mp4" width={1920} height={1080} />` },
  plain: { height: 720, elements: SHAPES },
  "with a clip": { height: 720, elements: `<video src="a.mp4" width={1280} height={720} end={${SECONDS}} />${SHAPES}` },
  graded: {
    height: 720,
    elements: `<video src="a.mp4" width={1280} height={720} end={${SECONDS}}>${GRADE}</video>${SHAPES}`,
  },
  html: {
    height: 720,
    elements: `
      <html width={1280} height={720} end={${SECONDS}}>
        <h1 style={{ font: "700 80px Inter", color: "white", margin: "80px", transform: \`translateX(\${time() * 60}px)\` }}>
          A page in a film
        </h1>
        <p style={{ font: "32px Inter", color: "#9ab", margin: "80px" }}>{time().toFixed(1)} seconds in</p>
      </html>`,
  },
  lottie: {
    height: 720,
    elements: `<lottie src="mark.json" width={720} height={720} loop end={${SECONDS}} />${SHAPES}`,
  },
  "two videos": {
    height: 1080,
    elements: `
      <video src="a.mp4" end={${SECONDS}} />
      <video src="b.mp4" x={1200} y={600} width={640} height={360} end={${SECONDS}} />`,
  },
}

// The app says a lot about each export.
const print = console.log
// Silenced before the app starts; results go through `print`, which still holds the real function.
console.log = console.warn = () => {}

/**
 * Holds the app's data as well as the projects, so removing it at the end clears both.
 */
const folder = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
const { app, stop } = await startHiddenApp(folder)

// `node bench/run.mjs render graded` writes one of them only.
const wanted = process.argv.slice(3)
for (const [name, scene] of Object.entries(SCENES)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue
  const { id, dir } = await makeProject(name, scene)
  // Has to come before the rates: it supplies both the number of frames and the `write` that takes
  // turns with our export.
  const alone = await encoderAlone(app, id, folder)
  const [ours, theirs] = await usualRates(alone.frames, ROUNDS, [() => exportFilm(app, id), alone.write])
  // Above 100 means that the export was faster than the encoder alone; 45 against 60 frames a
  // second gives 75 %.
  const share = Math.round((100 * ours) / theirs)
  print(
    `${name.padEnd(12)} ${ours.toFixed(1)} frames/s exported, ${theirs.toFixed(1)} by ${alone.name} alone: ${share} %`,
  )
  // Each scene's videos go before the next scene makes its own, so they do not pile up on the
  // disk.
  await rm(dir, { recursive: true })
}

await stop()
await rm(folder, { recursive: true, force: true })

async function makeProject(name: string, { height, elements }: Scene) {
  // Whole for both heights that `Scene` permits: 1280 for 720 and 1920 for 1080. Another height
  // could give a fraction, which would end up in ffmpeg's size and in the markup.
  const width = (height * 16) / 9
  const dir = join(folder, "projects", name)
  await mkdir(dir, { recursive: true })
  for (const [file, colours] of [
    ["a.mp4", "testsrc2"],
    ["b.mp4", "mandelbrot"],
  ] as const) {
    const source = ["-f", "lavfi", "-i", `${colours}=s=${width}x${height}:r=30`, "-t", String(SECONDS)]
    // The file's name in the markup decides whether it is made, so a scene of shapes alone costs
    // no encoding. Both videos have the scene's full size, even where one is shown smaller.
    if (elements.includes(file)) await ffmpeg([...source, "-pix_fmt", "yuv420p", join(dir, file)])
  }
  // The path is relative, so the benchmark has to run from the root of the repository.
  await cp("resources/docs/examples/showcase/assets/lumen-mark.json", join(dir, "mark.json"))
  await writeFile(
    join(dir, "index.tsx"),
    `import { useTicker } from "@pelmor/jsx"
     export default function Film() {
       const { time } = useTicker()
       return <stage><scene id="main" width={${width}} height={${height}} fill="#123" fps={30}>${elements}</scene></stage>
     }`,
  )
  // Opened last, when the media and the source are in place. The loop takes the `id` for exporting
  // and the `dir` for cleaning up from the result.
  return app.services.projects.open(dir)
}
