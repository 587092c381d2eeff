// A short film with one of everything, for tests of what leaves the worker.

import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { makeMedia } from "../../main/media/test-recipes"
import { FILES } from "../host/lottie/test-files"

/** When the tone in the film starts, in seconds of the scene. */
export const TONE_AT = 1

/** What the film shows at the places of its elements while its clip is red. */
export const COLORS: [element: string, x: number, y: number, color: readonly [number, number, number]][] = [
  ["the scene", 1270, 700, [32, 32, 32]],
  ["the clip", 100, 100, [255, 0, 0]],
  ["the still", 800, 90, [0, 0, 255]],
  ["the animation", 1120, 80, [255, 0, 0]],
  ["the page", 800, 270, [255, 0, 255]],
  ["the shader's left half", 1000, 270, [255, 255, 0]],
  ["the shader's right half", 1240, 270, [0, 0, 255]],
  ["the graded box", 160, 400, [176, 176, 176]],
  ["the moving box", 200, 600, [0, 255, 255]],
  ["the title", 400, 450, [255, 255, 255]],
]

/**
 * The times here fix what the tests expect. The clip enters at 0.5 s with its source at 0.2 s, so
 * the tone at 0.7 s of the file sounds at 0.5 + (0.7 - 0.2) = 1 s, and the change of colour at 1 s
 * of the file shows at 1.3 s. Everything ends by 1.5 s, which makes 45 frames at 30 fps. The inner
 * backticks are escaped so that the shader stays a template string in the written code.
 */
const SOURCE = `
import { useTicker } from "@pelmor/jsx"

const HALVES = \`
@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  return select(vec4f(0.0, 0.0, 1.0, 1.0), source(uv), uv.x < 0.5);
}\`

export default function Film() {
  const { time } = useTicker()
  return (
    <stage>
      <scene id="main" width={1280} height={720} fps={30} fill="#202020">
        <video id="clip" src="clip.mov" start={0.5} sourceIn={0.2} end={1.5} width={640} height={360} />
        <image id="still" src="still.png" x={640} width={320} height={180} end={1.5} />
        <lottie id="ring" src="box.json" x={960} width={320} height={160} end={1.5} />
        <html id="page" x={640} y={180} width={320} height={180} end={1.5}>
          <div style="height: 100%; background: #ff00ff"></div>
        </html>
        <rect id="shaded" x={960} y={180} width={320} height={180} fill="#ffff00" end={1.5}>
          <shaderPaint wgsl={HALVES} />
        </rect>
        <rect id="graded" y={360} width={320} height={180} fill="#808080" end={1.5}>
          <colorGrade exposure={1} />
        </rect>
        <rect id="moving" x={time() * 300} y={560} width={100} height={100} fill="#00ffff" end={1.5} />
        <text id="title" x={340} y={380} fontSize={160} fontWeight={900} color="#ffffff" end={1.5}>██</text>
        <captions id="said" src="said.json" end={1.5} />
      </scene>
    </stage>
  )
}
`

/**
 * Times are in seconds. A cut at 0.5 s falls inside the first word, and a range that starts there
 * has only the second word begin in it.
 */
const WORDS = [
  {
    text: "Hello there",
    words: [
      { text: "Hello", start: 0, end: 1 },
      { text: "there", start: 1, end: 2 },
    ],
  },
]

/** Fills a folder with the film. Its clip is red for a second, then green, with a tone from 0.7 s on. */
export async function writeFilm(dir: string): Promise<void> {
  const colour = (name: string) => ["-f", "lavfi", "-i", `color=${name}:s=640x360:r=30:d=1`]
  // The comma is escaped because ffmpeg would take it for the end of the filter. The comparison
  // gives 0 or 1, which keeps the sound silent until 0.7 s.
  const tone = ["-f", "lavfi", "-i", "aevalsrc=gte(t\\,0.7)*sin(2*PI*1000*t)*0.5:s=48000:d=2"]
  // The numbers are places in the list of inputs: 0 and 1 are the two colours, 2 is the tone. They
  // must be passed in that order below.
  const join2 = ["-filter_complex", "[0][1]concat=n=2,format=yuv420p[v]", "-map", "[v]", "-map", "2:a"]
  // The folder must exist already. No file needs another one, so all are made at once.
  await Promise.all([
    makeMedia(join(dir, "clip.mov"), ...colour("red"), ...colour("lime"), ...tone, ...join2, "-c:a", "pcm_s16le"),
    makeMedia(join(dir, "still.png"), "-f", "lavfi", "-i", "color=blue:s=320x180,format=rgb24", "-frames:v", "1"),
    writeFile(join(dir, "box.json"), FILES["full.json"]!),
    writeFile(join(dir, "said.json"), JSON.stringify({ segments: WORDS })),
    writeFile(join(dir, "index.tsx"), SOURCE),
  ])
}
