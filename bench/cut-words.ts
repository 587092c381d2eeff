// Cutting a recording by its words: fillers and pauses, from the transcript to the written source.
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { applyEdits } from "../src/main/edit/apply-edits"
import { planCut, rangeNotes, wordsOf } from "../src/main/sound/cut-by-words"
import { median, timed } from "./figures/measure"

/** Two and a half words a second, every 15th of them an "um", and a pause after every tenth. */
function interview(minutes: number): string {
  // A word starts every 0.4 seconds, which makes 150 a minute.
  const words = Array.from({ length: minutes * 150 }, (_, i) => {
    const start = i * 0.4
    // Most words leave a gap of 0.05 seconds, every tenth one of 0.3: word 9 runs from 3.6 to 3.7
    // and the next starts at 4.0. Only the long gaps exceed the 0.25 that planCut is given.
    return { text: i % 15 === 7 ? "um" : `word${i}`, start, end: start + (i % 10 === 9 ? 0.1 : 0.35) }
  })
  return JSON.stringify({ segments: [{ words }] })
}

const film = (seconds: number) => `export default () => (
  <stage id="film">
    <scene id="main">
      <video id="talk" src="talk.mp4" end={${seconds}} />
    </scene>
  </stage>
)
`

const dir = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
for (const minutes of [1, 10, 60]) {
  const transcript = interview(minutes)
  const times = { plan: [] as number[], write: [] as number[] }
  let cuts = 0
  for (let round = 0; round < 9; round++) {
    // Written anew each round, outside the timing, because the edit of the round before has cut
    // this file.
    await writeFile(join(dir, "index.tsx"), film(minutes * 60))
    let planned: Parameters<typeof applyEdits>[1] = []
    times.plan.push(
      await timed(() => {
        // Parsing the transcript is part of the planning time.
        const words = wordsOf(JSON.parse(transcript))
        const { ranges } = planCut(words, [[0, minutes * 60]], { fillers: true, pausesOver: 0.25 }, 1 / 30)
        planned = [{ kind: "keep", source: "index.tsx:talk", keep: ranges, notes: rangeNotes(words, ranges) }]
        // The ranges are what is kept, so three of them mean two cuts between.
        cuts = ranges.length - 1
      }),
    )
    times.write.push(await timed(() => applyEdits(dir, planned)))
  }
  const [plan, write] = [median(times.plan), median(times.write)]
  console.log(`${minutes} min, ${cuts} cuts: planned in ${plan.toFixed(1)} ms, written in ${write.toFixed(1)} ms`)
}
await rm(dir, { recursive: true })
