// How a search of footage grows with the shots that there are. `node bench/run.mjs footage`. The closer look is left out:
// it is at 12 moments at most, however many shots there are.
import { mkdir, mkdtemp, rm, stat, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { monitorEventLoopDelay } from "node:perf_hooks"
import { searchFootage } from "../src/main/footage/search/search-footage"
import { Sidecar } from "../src/main/footage/sidecar"
import { encodeVectors } from "../src/main/footage/vector-file"
import { normalize } from "../src/main/model-process/frames/model-input"
import { FOOTAGE } from "../src/main/models/manifests"
import { median, timed } from "./figures/measure"

/** As the published model gives them. */
const DIM = 768
/** Of a shot of 20 s. */
const FRAMES = 10
const ROUNDS = 5

const folder = await mkdtemp(join(tmpdir(), "pelmor-bench-footage-"))
for (const shots of [100, 1000, 10_000]) {
  const dir = join(folder, String(shots))
  const files = await fill(dir, shots)
  const search = () =>
    searchFootage({
      ...{ dir, query: "anything", limit: 4, rerank: false, library: files },
      resolve: async (src) => join(dir, src),
      embedder: { prepare: async () => {}, text: async () => anyVectors(1), images: async () => anyVectors(1) },
    })
  await search()
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const times: number[] = []
  for (let i = 0; i < ROUNDS; i++) times.push(await timed(search))
  delay.disable()
  const held = `main process held for ${(delay.max / 1e6).toFixed(0)} ms at most`
  console.log(`${shots} shots: searched in ${median(times).toFixed(0)} ms, ${held}`)
}
await rm(folder, { recursive: true })

/** Small files in place of films, and an index in which each is a shot of its own. */
async function fill(dir: string, shots: number) {
  await mkdir(dir)
  const sidecar = await Sidecar.read(dir)
  const files = Array.from({ length: shots }, (_, i) => ({ src: `shot ${i}.mp4`, abs: join(dir, `shot ${i}.mp4`) }))
  for (const [i, { src, abs }] of files.entries()) {
    const hash = i.toString(16).padStart(64, "0")
    const plan = { duration: 2 * FRAMES, fps: 25, first: 1, step: 2, count: FRAMES }
    const vectors = encodeVectors({ model: FOOTAGE.id, ...plan, dim: DIM, vectors: anyVectors(FRAMES) })
    await writeFile(join(dir, `${hash}.vec`), vectors)
    await writeFile(abs, "")
    const { size, mtimeMs } = await stat(abs)
    sidecar.files.set(src, { hash, size, mtimeMs, step: 2 })
  }
  await sidecar.save()
  return files
}

function anyVectors(count: number): Float32Array {
  const vectors = new Float32Array(count * DIM)
  for (let i = 0; i < count; i++) {
    normalize(vectors.subarray(i * DIM, (i + 1) * DIM).map(() => Math.random() - 0.5)).forEach((value, at) => {
      vectors[i * DIM + at] = value
    })
  }
  return vectors
}
