// The export of a film that is one 1080p clip, beside the encoder alone: the first one after a start, and all others.
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { ffmpeg } from "../../src/main/media/ffmpeg"
import { encoderAlone, exportFilm } from "../encoder-alone"
import { startHiddenApp } from "../hidden-app"
import { timed, usualRates } from "../measure"
import type { Wait } from "./wait"

const SECONDS = 15
const ROUNDS = 5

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
  const firstMs = await timed(() => exportFilm(app, id))
  const alone = await encoderAlone(app, id, folder)
  const [ours, theirs] = await usualRates(alone.frames, ROUNDS, [() => exportFilm(app, id), alone.write])
  await stop()
  await rm(folder, { recursive: true, force: true })
  const row = (what: string, rate: number, asked: string) => ({
    what,
    reference: `${theirs.toFixed(0)} frames/s by ${alone.name} alone`,
    measured: `${rate.toFixed(0)} frames/s, ${(rate / theirs).toFixed(2)}`,
    asked,
  })
  return [
    row("the first export after a start, of one 1080p clip", alone.frames / (firstMs / 1000), "0.75"),
    row("further ones", ours, "0.9"),
  ]
}
