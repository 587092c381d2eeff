// 300 clips brought into a film, until the library tells of each what it is. Each was taken at a place of its own.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import pLimit from "p-limit"
import { ffmpeg, ffprobe, PROBE_TIMEOUT_MS } from "../../src/main/media/ffmpeg"
import { startTestEditor } from "../../src/renderer/editor/window/test-editor"
import { programWork } from "./programs"
import type { Wait } from "./wait"

const CLIPS = 300
/** As many of them differ. */
const LENGTHS = 20

export async function importClips(): Promise<Wait> {
  const editor = await startTestEditor()
  const card = join(editor.home, "card")
  await mkdir(card)
  const long = join(editor.home, "long.mp4")
  const picture = ["-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=30:d=6"]
  await ffmpeg([...picture, "-f", "lavfi", "-i", "sine=d=6", "-pix_fmt", "yuv420p", "-preset", "veryfast", long])
  const files = Array.from({ length: CLIPS }, (_, i) => join(card, `${i}.mp4`))
  for (const [i, file] of files.entries()) {
    if (i < LENGTHS) {
      const notes = ["-metadata", `location=+52.5+0${10 + i}.4/`, "-timecode", `00:${10 + i}:00:00`]
      await ffmpeg(["-i", long, "-t", String(2 + i * 0.17), "-c", "copy", ...notes, file])
    } else {
      const clip = await readFile(files[i % LENGTHS]!)
      // Degrees east, in 65536ths.
      clip.writeInt32BE(i << 15, clip.lastIndexOf("loci") + 12)
      await writeFile(file, clip)
    }
  }

  const alone = await programWork(() =>
    pLimit(8).map(files, (file) => ffprobe(file, ["-show_format", "-show_streams"], { timeoutMs: PROBE_TIMEOUT_MS })),
  )
  const { page } = await editor.openFilm(
    `export default () => <stage><scene id="main"><text end={3}>Title</text></scene></stage>`,
  )
  await page.setViewport({ width: 1440, height: 900 })
  const imported = await programWork(async () => {
    await page.evaluate(
      (files) => __pelmorEditor.project()!.main.invoke("project:link-assets", __pelmorEditor.project()!.id, files),
      files,
    )
    await page.waitForFunction(
      (count) =>
        __pelmorEditor
          .project()!
          .libraries.own.assets()
          .filter(({ probed }) => probed?.duration).length === count,
      { timeout: 300_000 },
      CLIPS,
    )
  })
  await editor.close()
  return {
    what: `${CLIPS} clips imported, until all are read`,
    reference: `${alone.cpuS.toFixed(1)} CPU s, ffprobe on each`,
    measured: `${imported.cpuS.toFixed(1)} CPU s, ${(imported.cpuS / alone.cpuS).toFixed(2)} times, with ${imported.starts} starts`,
    asked: "0.5 times",
  }
}
