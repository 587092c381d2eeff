import { closeSync, openSync, readFileSync, renameSync, writeFileSync, writeSync } from "node:fs"
import { mkdir, mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setImmediate as turn } from "node:timers/promises"
import { expect, test } from "vitest"
import type { Edit } from "../../shared/source/edits"
import { applyEdits } from "./apply-edits"
import { seeded } from "./test-random"

const ROUNDS = 1000
/** Projects edited at the same time, each in a folder of its own. */
const FOLDERS = 8
const FILES = ["index.tsx", "titles.tsx"]
const SOURCE = `export default () => (
  <stage id="film">
    <rect id="box" x={0} />
  </stage>
)
`

test("nothing that another editor saves while a batch is under way is lost", async () => {
  const seeds = Array.from({ length: ROUNDS }, (_, seed) => seed).values()
  const folders = Array.from({ length: FOLDERS }, async () => {
    const dir = await mkdtemp(join(tmpdir(), "pelmor-race-"))
    await mkdir(join(dir, ".pelmor"))
    let overtaken = 0
    for (const seed of seeds) if (await race(dir, seed)) overtaken++
    await rm(dir, { recursive: true })
    return overtaken
  })
  const overtaken = (await Promise.all(folders)).reduce((sum, count) => sum + count)
  expect(overtaken).toBeLessThan(ROUNDS / 50)
})

/** One batch against one person. True when they read a file before the batch landed, and took its edit back by saving. */
async function race(dir: string, seed: number): Promise<boolean> {
  const saved = new Map(FILES.map((file) => [file, SOURCE]))
  for (const file of FILES) writeFileSync(join(dir, file), SOURCE)
  const edits = FILES.map((file): Edit => ({ kind: "set", source: `${file}:box`, props: { x: seed + 1 } }))

  const [result] = await Promise.all([
    applyEdits(dir, edits).catch((error: Error) => ({ skipped: [error.message] })),
    editByHand(dir, saved, seeded(seed)),
  ])

  const outcome = FILES.map((file) => {
    const now = readFileSync(join(dir, file), "utf8")
    if (now === saved.get(file)!.replace(/x=\{\d+\}/, `x={${seed + 1}}`)) return "edited"
    return now === saved.get(file) ? "as saved" : now
  })
  expect(["as saved", "edited"], `seed ${seed}`).toEqual(expect.arrayContaining(outcome))
  expect(await readdir(dir, { recursive: true }), `seed ${seed}`).toEqual([".pelmor", ...FILES])
  return result.skipped.length === 0 && outcome.includes("as saved")
}

/** Adds lines at the end of the files, the way that editors save: in place, in one go or two, or over the old file. */
async function editByHand(dir: string, saved: Map<string, string>, random: () => number): Promise<void> {
  const below = (limit: number) => Math.floor(random() * limit)
  const turns = async (count: number) => {
    for (let i = 0; i < count; i++) await turn()
  }
  for (let save = below(3); save >= 0; save--) {
    await turns(below(40))
    const file = FILES[below(FILES.length)]!
    const path = join(dir, file)
    const found = readFileSync(path, "utf8")
    expect(written(found)).toBe(written(saved.get(file)!))
    const text = `${found}// line ${save}\n`
    saved.set(file, text)
    const way = below(3)
    if (way === 0) {
      writeFileSync(path, text)
    } else if (way === 1) {
      writeFileSync(`${path}~`, text)
      renameSync(`${path}~`, path)
    } else {
      const open = openSync(path, "w")
      writeSync(open, text.slice(0, 40))
      await turns(below(6))
      writeSync(open, text.slice(40))
      closeSync(open)
    }
  }
}

/** What the person has written so far, under the element that the batch edits. */
const written = (text: string) => text.slice(text.indexOf("\n)"))
