// 300 clips brought into a film, until the library tells of each what it is. Each was taken at a place of its own. Then as
// many files of all kinds, as a phone and a sound library hold them.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import pLimit from "p-limit"
import { ffmpeg, ffprobe, PROBE_TIMEOUT_MS } from "../../src/main/media/ffmpeg"
import { startTestEditor } from "../../src/renderer/editor/window/test-editor"
import { programWork } from "./programs"
import type { Wait } from "./wait"

/**
 * The import waits for exactly this many assets, so both makers must deliver as many files. The
 * counts in `KINDS` have to add up to it: 80 + 50 + 60 + 20 + 50 + 20 + 20 = 300.
 */
const FILES = 300
/** As many clips differ. */
const LENGTHS = 20

/**
 * The awaits run one import after the other. `programWork` counts for the whole process, so two at
 * once would be counted into each other's figures.
 */
export const importClips = async (): Promise<Wait[]> => [
  await importFiles("clips", makeClips),
  await importFiles("files of all kinds", makeMixed),
]

async function importFiles(what: string, make: (folder: string) => Promise<string[]>): Promise<Wait> {
  const editor = await startTestEditor()
  const card = join(editor.home, "card")
  await mkdir(card)
  // The files are made before any measuring begins, so the ffmpeg runs for them stay out of both
  // figures.
  const files = await make(card)

  // The yardstick: one ffprobe for each file, eight at a time.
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
    // A file counts as read once it has a duration or a width, since a still picture may have only
    // the latter and a sound only the former. With fewer than `FILES` such assets this fails after
    // five minutes.
    await page.waitForFunction(
      (count) =>
        __pelmorEditor
          .project()!
          .libraries.own.assets()
          .filter(({ probed }) => probed?.duration || probed?.width).length === count,
      { timeout: 300_000 },
      FILES,
    )
  })
  await editor.close()
  return {
    what: `${FILES} ${what} imported, until all are read`,
    reference: `${alone.cpuS.toFixed(1)} CPU s, ffprobe on each`,
    measured: `${imported.cpuS.toFixed(1)} CPU s, ${(imported.cpuS / alone.cpuS).toFixed(2)} times, with ${imported.starts} starts`,
    asked: "0.5 times",
  }
}

async function makeClips(card: string): Promise<string[]> {
  // Kept beside the card and not in it, as it is only the source that the clips are cut from.
  const long = join(card, "..", "long.mp4")
  const picture = ["-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=30:d=6"]
  await ffmpeg([...picture, "-f", "lavfi", "-i", "sine=d=6", "-pix_fmt", "yuv420p", "-preset", "veryfast", long])
  const files = Array.from({ length: FILES }, (_, i) => join(card, `${i}.mp4`))
  for (const [i, file] of files.entries()) {
    // The first 20 are cut by ffmpeg without encoding again, from 2 s to 5.23 s long, which the 6
    // s of the source cover. Number 3 gets the longitude 13.4 and the timecode 00:13:00:00.
    if (i < LENGTHS) {
      const notes = ["-metadata", `location=+52.5+0${10 + i}.4/`, "-timecode", `00:${10 + i}:00:00`]
      await ffmpeg(["-i", long, "-t", String(2 + i * 0.17), "-c", "copy", ...notes, file])
    } else {
      // The other 280 are copies with only the longitude overwritten, which changes the bytes
      // without another run of ffmpeg. Shifting by 15 gives half a degree for each number: clip 20
      // lies at 10 degrees east, clip 299 at 149.5. The offset of 12 leads from the name of the
      // box past its version, language, place name and role, and holds only as long as the place
      // name is empty.
      const clip = await readFile(files[i % LENGTHS]!)
      // Degrees east, in 65536ths.
      clip.writeInt32BE(i << 15, clip.lastIndexOf("loci") + 12)
      await writeFile(file, clip)
    }
  }
  return files
}

/** Phones write their frames a little early or late. */
const PHONE = [
  ...["-vf", "settb=1/90000,setpts='N*3000+floor(60*random(0))'", "-fps_mode", "passthrough"],
  ...["-enc_time_base:v", "1/90000", "-video_track_timescale", "90000", "-pix_fmt", "yuv420p", "-preset", "veryfast"],
]

const picture = (seconds: number) => ["-f", "lavfi", "-i", `testsrc2=s=1280x720:r=30:d=${seconds}`]
/**
 * The pitch follows the length, so a sound of 1.5 s is a tone of 150 Hz.
 */
const sound = (seconds: number) => ["-f", "lavfi", "-i", `sine=f=${100 * seconds}:d=${seconds}`]

/** So many of each, and how ffmpeg makes one that lasts so long. */
const KINDS: Record<string, [count: number, args: (seconds: number) => string[]]> = {
  mp4: [80, (seconds) => [...picture(seconds), ...sound(seconds), ...PHONE]],
  mov: [50, (seconds) => [...picture(seconds), ...sound(seconds), ...PHONE, "-c:a", "pcm_s16le"]],
  jpg: [60, (seconds) => [...picture(seconds), "-frames:v", "1", "-q:v", String(2 + seconds)]],
  png: [20, (seconds) => [...picture(seconds), "-frames:v", "1"]],
  wav: [50, sound],
  mp3: [20, sound],
  webm: [20, (seconds) => [...picture(seconds), "-c:v", "libvpx", "-deadline", "realtime", "-cpu-used", "8"]],
}

async function makeMixed(card: string): Promise<string[]> {
  // Lengths grow by a fortieth of a second within each kind: the first mp4 lasts 1 s, the 80th
  // 2.975 s. Numbers start again at 0 for each kind, and the ending keeps the names apart.
  const kinds = Object.entries(KINDS).flatMap(([ending, [count, args]]) =>
    Array.from({ length: count }, (_, i) => ({ file: join(card, `${i}.${ending}`), args: args(1 + i / 40) })),
  )
  await pLimit(8).map(kinds, ({ file, args }) => ffmpeg([...args, file]))
  return kinds.map(({ file }) => file)
}
