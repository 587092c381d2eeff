// The export of a film that is one 1080p clip, beside the encoder alone: the first one after a start, and all others.
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { exportCheck } from "../../src/main/export/export-scene"
import { ffmpeg } from "../../src/main/media/ffmpeg"
import { startHiddenApp } from "../apps/hidden-app"
import { encoderAlone, exportFilm } from "../figures/encoder-alone"
import { median, timed, usualRates } from "../figures/measure"
import type { Wait } from "./wait"

const SECONDS = 15
const ROUNDS = 5
/** Before the first export, as somebody looks at its page, and before the encoder alone: both then begin with cold memory. */
const RESTS_MS = 3000

export async function exportClip(): Promise<Wait[]> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
  const dir = join(folder, "film")
  await mkdir(dir)
  const source = `testsrc2=s=1920x1080:r=30:d=${SECONDS}`
  await ffmpeg(["-f", "lavfi", "-i", source, "-pix_fmt", "yuv420p", join(dir, "clip.mp4")])
  await writeFile(
    join(dir, "index.tsx"),
    `export default () => (
      <stage><scene id="main" width={1920} height={1080} fps={30} fill="#000"><video src="clip.mp4" /></scene></stage>
    )`,
  )
  const { app, stop } = await startHiddenApp(folder)
  const { id } = await app.services.projects.open(dir)
  // What the Export page asks as it opens.
  await exportCheck(app.services, id, "main")
  await sleep(RESTS_MS)
  const firstMs = await timed(() => exportFilm(app, id))
  const alone = await encoderAlone(app, id, folder)
  const rested: number[] = []
  for (let round = 0; round < 3; round++) {
    await sleep(RESTS_MS)
    rested.push(await timed(alone.write))
  }
  const [ours, theirs] = await usualRates(alone.frames, ROUNDS, [() => exportFilm(app, id), alone.write])
  await stop()
  await rm(folder, { recursive: true, force: true })
  const row = (what: string, rate: number, reference: number, asked: string) => ({
    what,
    reference: `${reference.toFixed(0)} frames/s by ${alone.name} alone`,
    measured: `${rate.toFixed(0)} frames/s, ${(rate / reference).toFixed(2)}`,
    asked,
  })
  const perSecond = (ms: number) => alone.frames / (ms / 1000)
  return [
    row("the first export after a start, of one 1080p clip", perSecond(firstMs), perSecond(median(rested)), "0.75"),
    row("further ones", ours, theirs, "0.9"),
  ]
}
