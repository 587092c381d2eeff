/*
 * Makes families of clips, pictures and sounds whose members differ as files from one device do,
 * and checks how many of each family need ffprobe. The tests hand their paths to `startsFor`,
 * which compares the answers of `readAlike` with a direct probe and counts its callbacks. What
 * `readAlike` learnt of a first file outlasts a single test, so a family that is like an earlier
 * one would need fewer starts than its row says.
 */
import { readFile, stat, truncate, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { probeFile } from "../probe-file"
import { testFolder } from "../test-media"
import { readAlike } from "./alike"

const files = testFolder()
const source = (graph: string) => ["-f", "lavfi", "-i", graph]

const [YUV, AAC] = [
  ["-pix_fmt", "yuv420p"],
  ["-c:a", "aac"],
]

test.each<[name: string, ...args: string[]]>([
  ["phone.mp4", ...YUV, ...AAC, "-metadata", "creation_time=2026-05-04T03:02:01Z"],
  ["camera.mov", ...YUV, "-bf", "0", "-c:a", "pcm_s16le"],
  ["action.mp4", ...YUV, "-c:v", "libx265", "-tag:v", "hvc1", "-x265-params", "log-level=none", ...AAC, "-ar", "44100"],
])("clips like %s are read as ffprobe would", async (name, ...args) => {
  const clips: string[] = []
  // At 25 frames a second, 2.3 seconds are 57.5 frames, so picture and sound can't end together.
  // In the third clip the sound lasts longer, in the fourth the picture does; the length of each
  // track has to come from its own tables.
  for (const [i, [picture, sound]] of [
    [1, 1],
    [2.3, 2.3],
    [1.77, 1.9],
    [3.01, 2.5],
    [0.84, 0.84],
  ].entries()) {
    const film = [
      ...source(`testsrc=s=320x180:r=25:d=${picture}`),
      ...source(`sine=r=48000:f=${200 + 99 * i}:d=${sound}`),
    ]
    const path = await files.make(`${i}-${name}`, ...film, ...args)
    clips.push(path)
  }
  expect(await startsFor(clips)).toBe(1)

  // The index has to survive the cut, or the clip would be refused merely for lacking one. Here
  // the last box claims to reach beyond the end of the file, and `openClip` gives nothing because
  // of that.
  const cut = await files.make(
    `cut-${name}`,
    ...["-i", join(files.path, `1-${name}`), "-c", "copy", "-movflags", "+faststart"],
  )
  await truncate(cut, Math.round((await stat(cut)).size / 2))
  expect(await startsFor([cut])).toBe(1)
})

const note = (name: string, text: string) => ["-metadata", `${name}=${text}`]
const KEYS = ["-movflags", "use_metadata_tags"]

// Each line is a clip; some can't be read by the first.
test.each<[what: string, starts: number, ending: string, rate: string, clips: string[][]]>([
  [
    "places",
    1,
    "mp4",
    "25",
    [
      "+52.5200+013.4050/",
      "-33.8568+151.2153/",
      "+00.0313-000.0001/",
      "-00.00002-179.99999/",
      "+00.03125+000.09375/",
    ].map((place) => note("location", place)),
  ],
  [
    "places, titles and times",
    1,
    "mov",
    "25",
    ["+52.5+013.4/", "-33.8568+151.2153+012.000/", "+1-1/"].map((place, i) => [
      ...note("location", place),
      ...note("title", `Take ${i}`),
      ...note("creation_time", `2026-05-0${i + 1}T03:02:01Z`),
    ]),
  ],
  [
    "names of devices",
    2,
    "mov",
    "25",
    [
      [...KEYS, ...note("com.apple.quicktime.make", "Maker"), ...note("com.apple.quicktime.model", "One")],
      [...KEYS, ...note("com.apple.quicktime.make", "Other"), ...note("com.apple.quicktime.model", "Two")],
      // Not told as it is written everywhere.
      [...KEYS, ...note("com.apple.quicktime.make", "Ümker"), ...note("com.apple.quicktime.model", "Two")],
    ],
  ],
  [
    "texts that were the same in the first, or say what the container does",
    2,
    "mp4",
    "25",
    [
      [...note("title", "512"), ...note("artist", "Same"), ...note("album", "Same")],
      [...note("title", "512"), ...note("artist", "Same"), ...note("album", "Other")],
      [...note("title", "Other"), ...note("artist", "Both"), ...note("album", "Both")],
      [...note("title", "Other"), ...note("artist", "One"), ...note("album", "Two")],
    ],
  ],
  [
    "timecodes",
    1,
    "mov",
    "25",
    ["00:00:00:00", "10:59:59:24", "23:59:59:01"].map((time, i) => [
      ...["-timecode", time],
      ...note("reel_name", `A00${i}`),
      ...note("location", `+5${i}.5+013.4/`),
    ]),
  ],
  [
    "timecodes that leave out numbers",
    1,
    "mp4",
    "30000/1001",
    ["01:00:00;00", "00:00:59;29", "00:01:00;02", "00:09:59;29", "00:10:00;00", "23:59:59;29"].map((time) => [
      "-timecode",
      time,
    ]),
  ],
  [
    "timecodes of fast clips",
    1,
    "mp4",
    "60000/1001",
    ["00:00:59;59", "00:01:00;04", "11:10:00;01"].map((time) => ["-timecode", time]),
  ],
  [
    "turns",
    3,
    "mp4",
    "25",
    ["0", "90", "180", "90", "180", "0"].map((turn, i) => [
      ...["-metadata:s:v", `rotate=${turn}`, "-timecode", `0${i}:00:00:00`],
      ...note("location", `+5${i}.5+013.4/`),
    ]),
  ],
])("clips that differ in %s are read as ffprobe would", async (what, starts, ending, rate, clips) => {
  const long = await files.make(
    `${what}.mp4`,
    ...[...source(`testsrc=s=320x180:r=${rate}:d=2`), ...source("sine=d=2"), ...YUV, ...AAC],
  )
  // All are copied from one encoded film, so their formats match. Their lengths go down from 2
  // seconds in steps of 0.24, which makes length and bitrate differ beside the tags.
  const paths = await Promise.all(
    clips.map((args, i) =>
      files.make(`${what}-${i}.${ending}`, "-i", long, "-t", String(2 - i * 0.24), "-c", "copy", ...args),
    ),
  )
  // Order matters here. In the row of texts, the first clip has "Same" as artist and album, so
  // either text could make either tag. The second has "Same" and "Other", which is unclear by the
  // first: ffprobe is asked, and this clip takes the first one's place. Its three texts are
  // distinct, so the last two clips are read by it, which makes 2 starts. Of the turns, 0, 90 and
  // 180 each need one, and the three that repeat them need none.
  expect(await startsFor(paths)).toBe(starts)
})

test("clips with a track of what their camera wrote down are read as ffprobe would", async () => {
  const paths: string[] = []
  for (const seconds of [1, 2, 3]) {
    const picture = source(`testsrc=s=320x180:r=25:d=${seconds}`)
    const notes = ["-timecode", `0${seconds}:00:00:00`, ...note("title", `The number of clip ${seconds}`)]
    const path = await files.make(`sensors-${seconds}.mov`, ...picture, ...YUV, ...notes)
    const bytes = await readFile(path)
    // The title becomes a box whose content `takeTexts` drops, so the differing numbers in it
    // neither count as texts nor change the likeness.
    bytes.write("MUID", bytes.indexOf("\xa9nam", "latin1"))
    // ffmpeg writes no such track, but one like it.
    for (let at = bytes.indexOf("tmcd"); at > 0; at = bytes.indexOf("tmcd", at)) {
      // Both names have four letters like the old one, so no box changes its size. Behind "mhlr"
      // stands the kind of the track, elsewhere its format or a reference. Overwriting also moves
      // the loop on: the next search begins at the same place, which no longer matches.
      bytes.write(bytes.toString("latin1", at - 4, at) === "mhlr" ? "meta" : "mebx", at)
    }
    await writeFile(path, bytes)
    paths.push(path)
  }
  const [track] = (await probeFile(paths[0]!, 1)).tracks.slice(-1)
  // Makes sure that ffprobe takes the altered track for data, or the count below would prove
  // nothing about such tracks.
  expect(track).toMatchObject({ type: "data", packetCount: 1 })
  expect(await startsFor(paths)).toBe(1)
})

test("clips whose last frame stands for longer are read as ffprobe would", async () => {
  const paths: string[] = []
  for (const seconds of [1, 2, 3]) {
    // The frames fall on 0, 21, 41, 61 and so on, in 600ths of a second: the first stands for 21,
    // the others for 20.
    const picture = [...source(`testsrc=s=320x180:r=30:d=${seconds}`), "-vf", "settb=1/600,setpts=N*20+min(N\\,1)"]
    const times = ["-fps_mode", "passthrough", "-enc_time_base", "1/600", "-video_track_timescale", "600", "-bf", "0"]
    const path = await files.make(`last-${seconds}.mov`, ...picture, ...times, ...YUV)
    const bytes = await readFile(path)
    // So far it is the first one: the table has two rows.
    const rows = bytes.indexOf("stts") + 12
    const [first, others] = [bytes.readBigUInt64BE(rows), bytes.readBigUInt64BE(rows + 8)]
    // The inner write returns the offset behind what it wrote, which is where the outer one goes
    // on. For one second, the rows of 1 × 21 and 29 × 20 change places, and `isEven` accepts a
    // single longer frame only in the last row.
    bytes.writeBigUInt64BE(first, bytes.writeBigUInt64BE(others, rows))
    await writeFile(path, bytes)
    paths.push(path)
  }
  // Thirty frames take 29 × 20 + 21 = 601 ticks of 1/600 second, hence 30 × 600 / 601.
  expect((await probeFile(paths[0]!, 1)).tracks[0]).toMatchObject({ fps: 18_000 / 601, nominalFps: 30 })
  expect(await startsFor(paths)).toBe(1)
})

test.each([
  ["a phone", 1, 90_000, "N*3000+floor(60*random(0))", "0"],
  ["a phone that counts roughly", 1, 600, "N*20+floor(2*random(3))", "0"],
  ["a phone that sorts its frames", 1, 90_000, "N*3000+floor(60*random(0))", "2"],
  // Nobody but ffprobe knows the rate of those.
  ["a phone in the dark", 3, 90_000, "if(lt(N,40),N*3000,120000+(N-40)*3750)+floor(30*random(4))", "0"],
])("clips of %s, whose frames come unevenly, are read as ffprobe would", async (what, starts, clock, times, sorted) => {
  const paths = await Promise.all(
    [2, 3, 4].map((seconds) => {
      const picture = [...source(`testsrc=s=320x180:r=30:d=${seconds}`), ...source(`sine=d=${seconds}`)]
      const pace = ["-filter:v", `settb=1/${clock},setpts='${times}'`, "-fps_mode", "passthrough"]
      const written = ["-enc_time_base:v", `1/${clock}`, "-video_track_timescale", `${clock}`, "-bf", sorted]
      return files.make(`${what}-${seconds}.mp4`, ...picture, ...pace, ...written, ...YUV, ...AAC)
    }),
  )
  // Small jitter leaves the average close to 30, a standard rate, so one start is enough. In the
  // dark, 40 frames take 3000 ticks each and the rest 3750: the 60 frames of the shortest clip
  // last about 195,000 ticks, some 27.7 a second. `numbersOf` gives nothing for such a rate, so
  // each clip is probed.
  expect(await startsFor(paths)).toBe(starts)
})

test.each<[what: string, starts: number, ending: string, ...args: string[]]>([
  ["photographs", 2, "jpg", "-pix_fmt", "yuvj422p"],
  ["grey photographs", 2, "JPEG", "-pix_fmt", "gray"],
  ["screenshots", 1, "png", "-pix_fmt", "rgb24"],
  ["cut-outs", 1, "png", "-pix_fmt", "rgba"],
])("%s are read as ffprobe would", async (what, starts, ending, ...args) => {
  const paths: string[] = []
  for (const [i, size] of ["640x360", "1281x719", "33x2001", "360x640"].entries()) {
    const path = await files.make(`${what}-${i}.${ending}`, ...source(`testsrc=s=${size}`), "-frames:v", "1", ...args)
    paths.push(path)
    if (ending === "png") continue
    // As it was held: two upright, and two on their side.
    const exif = `ffe100224578696600004d4d002a0000000800010112000300000001000${i < 2 ? 1 : 6}000000000000`
    const bytes = await readFile(path)
    // The part goes right behind the two bytes that open a JPEG, where `jpegParts` begins to read.
    // It isn't hashed itself; the orientation in it is, so each of the two ways of holding needs a
    // start.
    await writeFile(path, Buffer.concat([bytes.subarray(0, 2), Buffer.from(exif, "hex"), bytes.subarray(2)]))
  }
  expect(await startsFor(paths)).toBe(starts)
})

test.each<[what: string, starts: number, ending: string, ...args: string[]]>([
  ["sounds", 1, "wav"],
  ["sounds of a studio", 1, "wav", "-c:a", "pcm_s24le", "-ac", "2", "-ar", "96000"],
  ["sounds with fractions", 1, "wav", "-c:a", "pcm_f32le"],
  // They tell when each of them was recorded in a way of their own.
  ["sounds of the field", 4, "wav", "-write_bext", "1", "-metadata", "time_reference=48000"],
  ["spoken notes", 1, "m4a"],
])("%s are read as ffprobe would", async (what, starts, ending, ...args) => {
  const paths = await Promise.all(
    [1, 2.345, 0.2, 3.3333].map((seconds, i) => {
      const notes = ["-metadata", `title=Number ${i}`, "-metadata", `artist=Somebody ${"else ".repeat(i)}`]
      return files.make(`${what}-${i}.${ending}`, ...source(`sine=f=${300 + 99 * i}:d=${seconds}`), ...notes, ...args)
    }),
  )
  expect(await startsFor(paths)).toBe(starts)

  const cut = await files.make(`${what}-cut.${ending}`, ...source("sine=d=3"), ...args)
  // Half a recording must not be answered from the whole ones before it.
  await truncate(cut, Math.round((await stat(cut)).size / 2))
  expect(await startsFor([cut])).toBe(1)
})

test("pictures that stretch their pixels, move, or are something else are read as ffprobe would", async () => {
  const picture = (name: string, ...args: string[]) =>
    files.make(name, ...source("testsrc=s=320x180:r=25:d=1"), ...args)
  // The last three can't be read by their endings: one announces several frames, and two hold the
  // other format. `openPicture` gives nothing for them, so each goes to ffprobe. Stretched pixels
  // are noted in parts that are hashed, which keeps the wide pictures apart from the plain ones.
  const paths = [
    await picture("plain.jpg", "-frames:v", "1"),
    await picture("wide.jpg", "-frames:v", "1", "-vf", "setsar=2"),
    await picture("plain.png", "-frames:v", "1"),
    await picture("wide.png", "-frames:v", "1", "-vf", "setsar=2"),
    await picture("moves.png", "-f", "apng"),
    await picture("other.jpg", "-frames:v", "1", "-c:v", "png"),
    await picture("other.png", "-frames:v", "1", "-c:v", "mjpeg", "-f", "mjpeg"),
  ]
  // Not all of them are unlike the others.
  expect(await startsFor(paths)).toBeGreaterThan(4)
})

/** How many of them are read by ffprobe. What is known of the others has to be the same. */
async function startsFor(paths: string[]): Promise<number> {
  let starts = 0
  // One after the other, since the expected counts depend on which file comes first and is known
  // by the time the next is read.
  for (const path of paths) {
    const { size } = await stat(path)
    const told = await probeFile(path, size)
    const alike = await readAlike(path, size, async () => {
      starts++
      return told
    })
    // `toEqual` takes a field that is undefined for one that is missing, such as the bitrate of a
    // PNG.
    expect(alike).toEqual(told)
  }
  return starts
}
