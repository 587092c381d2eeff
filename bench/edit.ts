// The time of a single `set`, from the call to the written file, beside one parse of the same file.
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { applyEdits } from "../src/main/edit/apply-edits"
import { parseFile } from "../src/main/edit/source/parse"
import { median, timed } from "./figures/measure"

/**
 * The stage and the scene count as elements too, so `elements - 2` clips are left. Clips 0, 3, 6
 * and so on are videos over several lines, the others rects on one line.
 */
function film(elements: number): string {
  const clips = Array.from({ length: elements - 2 }, (_, n) =>
    n % 3 === 0
      ? `      <video
        id="clip${n}"
        src="footage/take-${n}.mp4"
        start={${n}}
        end={${n + 3.5}}
      />`
      : `      <rect id="clip${n}" x={${n}} y={${n % 100}} width={120.5} height={80} fill="#ff8800" start={${n}} />`,
  )
  return `export default () => (
  <stage id="film">
    <scene id="main" width={1920} height={1080}>
${clips.join("\n")}
    </scene>
  </stage>
)
`
}

const dir = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
// `slice` drops the fraction of `rounds / 3`, so the last 67 of 100, 20 of 30 and 6 of 9 rounds
// count.
for (const [elements, rounds] of [
  [300, 100],
  [3_000, 30],
  [30_000, 9],
] as const) {
  const text = film(elements)
  const file = join(dir, "index.tsx")
  await writeFile(file, text)
  const times = { parse: [] as number[], set: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    // This parses the text in memory, which stays as film() made it whatever `set` does to the
    // file.
    times.parse.push(await timed(() => parseFile(text, file)))
    // The clip in the middle is meant: clip150 of 300 elements. Its number divides by 3 at all
    // three sizes, so it is a video, which starts without an `x`. The value is the round, so no
    // two rounds set the same one.
    const edit = { kind: "set" as const, source: `index.tsx:clip${elements / 2}`, props: { x: round } }
    times.set.push(await timed(() => applyEdits(dir, [edit])))
  }
  // In the first third the code is still being compiled.
  const [parse, set] = [times.parse, times.set].map((all) => median(all.slice(rounds / 3))) as [number, number]
  const ratio = (set / parse).toFixed(2)
  console.log(`${elements} elements: set ${set.toFixed(1)} ms, one parse ${parse.toFixed(1)} ms, ${ratio} parses`)
}
await rm(dir, { recursive: true })
