// A film that is opened for the first time: the pictures and waveforms of its clips, and those of the cuts that people go to.
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { ffmpeg } from "../../src/main/media/ffmpeg"
import { pressKeys, startTestEditor } from "../../src/renderer/editor/window/test-editor"
import { showHalfMinute } from "../films/show-half-minute"
import { type ProgramWork, programWork } from "./programs"
import type { Wait } from "./wait"

/**
 * Ten clips of 12 s make a film of two minutes.
 */
const CLIPS = 10
const CLIP_S = 12

export async function firstLook(): Promise<Wait[]> {
  const editor = await startTestEditor()
  const dir = join(editor.home, "film")
  const assets = join(dir, "assets")
  await mkdir(assets, { recursive: true })
  const files = Array.from({ length: CLIPS }, (_, i) => join(assets, `shot${i}.mp4`))
  // As much goes on in it as in footage.
  const picture = "mandelbrot=s=1920x1080:r=30:end_scale=0.01:end_pts=1000,noise=alls=5:allf=t"
  const sources = ["-f", "lavfi", "-i", picture, "-f", "lavfi", "-i", "sine=300"]
  // Only this file is encoded; the others are cut from it.
  await ffmpeg([...sources, "-t", "20", "-pix_fmt", "yuv420p", "-preset", "veryfast", files[0]!])
  // Files with the same bytes are kept once.
  for (const [i, file] of files.slice(1).entries()) {
    // Copying the streams saves nine encodings, and another length gives each file other bytes.
    // `i` starts at 0 again for the sliced list, so the lengths run from 19.0 to 19.8 s.
    await ffmpeg(["-i", files[0]!, "-t", String(19 + i / 10), "-c", "copy", file])
  }
  // Clip 3, for example, plays from 36 to 48 s and begins 2.1 s into its file. The last one begins
  // at 6.3 s and needs 18.3 s, which even the shortest file has.
  const clips = files.map((_, i) => {
    const [start, end] = [i * CLIP_S, (i + 1) * CLIP_S]
    return `<video src="shot${i}.mp4" start={${start}} end={${end}} sourceIn={${(i * 0.7).toFixed(1)}} />`
  })
  await writeFile(
    join(dir, "index.tsx"),
    `export default () => <stage><scene id="main" width={1920} height={1080} fps={30} active>${clips.join("")}</scene></stage>`,
  )
  const { id } = await editor.projects.open(dir)

  // The yardstick for both results: each file decoded once from end to end, with the output thrown
  // away.
  const onePass = await programWork(async () => {
    for (const file of files) await ffmpeg(["-i", file, "-f", "null", "-"])
  })
  const page = await editor.open()
  await page.setViewport({ width: 1440, height: 900 })
  // The wait ends as soon as the film has a duration. Pictures and waveforms may still be in the
  // making then, which `programWork` covers by waiting until no ffmpeg or ffprobe has been started
  // for a while.
  const opening = await programWork(async () => {
    editor.show(id)
    await page.waitForFunction(() => __pelmorEditor.project()?.picture.duration())
  })
  await showHalfMinute(page)
  // Half a second between the keys doesn't have to be enough for the work of one cut: what is left
  // over runs on and is still counted at the end.
  const cuts = await programWork(async () => {
    for (let i = 0; i < CLIPS; i++) {
      await pressKeys(page, "ArrowDown")
      await sleep(500)
    }
  })
  await editor.close()
  // Processor time is compared, not time on the clock, so programs that run side by side gain
  // nothing here. The target is only text in the row; nothing checks it.
  const beside = (what: string, { starts, cpuS }: ProgramWork, asked: string) => ({
    what,
    reference: `${onePass.cpuS.toFixed(1)} CPU s, one pass through each file`,
    measured: `${cpuS.toFixed(1)} CPU s, ${(cpuS / onePass.cpuS).toFixed(2)} times, with ${starts} starts of ffmpeg`,
    asked,
  })
  return [
    beside(`opening a film of ${CLIPS} 1080p clips for the first time`, opening, "0.15 times"),
    beside("going to its next cut ten times, with half a minute in view", cuts, "0.4 times"),
  ]
}
