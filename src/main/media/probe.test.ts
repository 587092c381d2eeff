/*
 * Probes real files and compares the answers with what was put into them. Films and sounds are
 * generated from test patterns and tones, while texts, drawings and false headers are written by
 * hand. The store given to keepProbes outlives a single test, so it is taken away after each. Two
 * tests put another ffprobe in place through PELMOR_FFPROBE and remove it again, the later one
 * before it probes for real.
 */
import { execFileSync } from "node:child_process"
import { chmod, stat, truncate, utimes, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterEach, expect, test, vi } from "vitest"
import { heardPlace, type ProbeResult } from "../../shared/media/probe"
import { containerName } from "./media-types"
import { keepProbes, probe } from "./probe"
import { ProbeStore } from "./probe-store"
import { decodePcm } from "./sound/decode"
import { testFolder, turnSideways } from "./test-media"

const files = testFolder()
const source = (graph: string) => ["-f", "lavfi", "-i", graph]
/**
 * One second at 25 pictures a second, from which the 25 packets expected of the phone's clip
 * follow.
 */
const PICTURE = source("testsrc=s=64x36:r=25:d=1")
const SOUND = source("sine=r=44100:d=1")

const write = async (name: string, text: string) => {
  const path = join(files.path, name)
  await writeFile(path, text)
  return path
}

afterEach(() => keepProbes(null))

test("a picture that moves has its size", async () => {
  // The size has to come from the WebP header here, where 64 by 36 is stored as 63 and 35.
  const path = await files.make("wave.webp", ...PICTURE, "-c:v", "libwebp_anim")
  expect(await probe(path)).toMatchObject({ type: "image", width: 64, height: 36 })
})

test("a drawing tells its size itself, and one that shows more than can be drawn says so at once", async () => {
  // The comment in front holds a false root with a width of 9, which would mislead a plain search
  // for the first svg tag.
  const draw = (name: string, root: string, parts = "") =>
    write(
      name,
      `<?xml version="1.0"?><!-- <svg width="9"> --><svg ${root} xmlns="http://www.w3.org/2000/svg">${parts}</svg>`,
    )
  const shape = `<rect width="50" height="40"/>`
  // A missing side follows from the viewBox: 200 wide at 30 to 15 gives 100. Percentages give way
  // to the viewBox, 12.5 and 7.2 are rounded, and 10 cm at 90 to the inch make 354. Without any
  // size the extent of the shape counts.
  const sizes = [
    [`width="200" height='100px'`, 200, 100],
    [`viewBox="0 0 300 120"`, 300, 120],
    [`width="100%" height="100%" viewBox="0,0,300,120"`, 300, 120],
    [`width="200" viewBox="0 0 30 15"`, 200, 100],
    [`stroke-width="3" width="12.5" height="7.2"`, 13, 7],
    [`width="10cm" height="5cm"`, 354, 177],
    ["", 50, 40],
  ] as const
  for (const [i, [root, width, height]] of sizes.entries()) {
    expect(await probe(await draw(`${i}.svg`, root, shape)), root).toMatchObject({ type: "image", width, height })
  }
  // Each group shows the one before it twice, so after 40 steps a short text asks for 2 to the
  // power of 40 rectangles, about a million million.
  const doubled = Array.from({ length: 40 }, (_, i) => `<g id="g${i + 1}">${`<use href="#g${i}"/>`.repeat(2)}</g>`)
  const endless = await draw(
    "endless.svg",
    "",
    `<defs><g id="g0">${shape}</g>${doubled.join("")}</defs><use href="#g40"/>`,
  )
  expect(await probe(endless)).toMatchObject({
    type: "image",
    damage: { reason: expect.stringContaining("more than") },
  })
})

test("a phone's clip is as large as it is shown", async () => {
  const path = await files.make(
    "phone.mp4",
    ...PICTURE,
    ...SOUND,
    "-timecode",
    "01:00:00:00",
    "-metadata:s:a",
    "language=deu",
  )
  // Turned before stat, because the size compared below must be that of the changed file.
  await turnSideways(path)
  const { size } = await stat(path)
  const result = await probe(path)
  expect(result).toMatchObject({
    name: "phone.mp4",
    path,
    type: "video",
    mimeType: "video/mp4",
    size,
    width: 36,
    height: 64,
  })
  expect(result.duration).toBeCloseTo(1, 1)
  expect(result.tags?.timecode).toBe("01:00:00:00")
  expect(containerName(result.format, path)).toBe("MP4")
  // The timecode asked for above is written as a third stream, behind picture and sound.
  const [video, audio, timecode] = result.tracks
  expect(video).toMatchObject({
    id: 0,
    type: "video",
    codec: "h264",
    width: 36,
    height: 64,
    codedWidth: 64,
    fps: 25,
    packetCount: 25,
  })
  // A quarter turn to either side swaps width and height, so the sign doesn't matter.
  expect(Math.abs(video!.rotation!)).toBe(90)
  expect(audio).toMatchObject({ id: 1, type: "audio", codec: "aac", language: "deu", sampleRate: 44100, channels: 1 })
  expect(timecode).toMatchObject({ type: "data" })
})

test.skipIf(process.platform === "win32")("nobody waits for a pipe that is named like a film", async () => {
  const path = join(files.path, "pipe.mp4")
  // Nothing ever writes to this pipe, so a probe that opened it for reading would hang until the
  // test runs out of time.
  execFileSync("mkfifo", [path])
  expect(await probe(path)).toMatchObject({ type: "other", damage: { reason: "It is no file. Replace it." } })
})

test("a folder and an empty file are told as what they are", async () => {
  const empty = join(files.path, "empty.mp4")
  await writeFile(empty, "")
  expect((await probe(empty)).damage?.reason).toBe("It is empty. Copy it again.")
  expect((await probe(files.path)).damage?.reason).toBe("It is a folder. Name a file in it.")
})

test.each([
  [
    "cover.mp3",
    "audio",
    [...SOUND, ...source("color=s=64x36:r=1:d=1"), "-frames:v", "1", "-disposition:v", "attached_pic"],
  ],
  ["still.png", "image", [...PICTURE, "-frames:v", "1"]],
  ["still.tiff", "image", [...PICTURE, "-frames:v", "1"]],
  ["moving.gif", "image", PICTURE],
  ["talk.wav", "audio", SOUND],
  ["film.mkv", "video", PICTURE],
] as const)("%s is %s", async (name, type, args) => {
  const { duration, tracks, ...result } = await probe(await files.make(name, ...args))
  expect(result.type).toBe(type)
  // The song with a cover has two streams, yet only its sound counts as a track.
  expect(tracks).toHaveLength(1)
  // This includes the GIF: although it moves, it is an image and states no duration.
  expect(duration === undefined).toBe(type === "image")
})

test("of several sound tracks the marked one plays, or the first that sounds", async () => {
  // The hum reaches about 10 of 32767 in 16 bits: not digital silence, but nothing that should
  // count as sound.
  const [silence, hum] = [source("anullsrc=r=48000:d=1"), source("anoisesrc=a=0.0003:r=48000:d=1")]
  const marked = ["-disposition:a:0", "0", "-disposition:a:1", "default"]
  const cases = [
    { name: "silent.mov", sounds: [...silence, ...SOUND], heard: 1 },
    { name: "no-microphone.mov", sounds: [...hum, ...SOUND], heard: 1 },
    { name: "two.mov", sounds: [...SOUND, ...SOUND], heard: 0 },
    { name: "marked.mkv", sounds: [...SOUND, ...SOUND], options: marked, heard: 1 },
    { name: "quiet.mov", sounds: [...silence, ...silence], heard: 0 },
  ]
  for (const { name, sounds, options = [], heard } of cases) {
    // Input 0 is the picture, 1 and 2 are the sounds. Without the maps ffmpeg would take just one
    // of the sounds.
    const maps = ["-map", "0", "-map", "1", "-map", "2"]
    const path = await files.make(name, ...PICTURE, ...sounds, ...maps, "-c:a", "pcm_s16le", ...options)
    // The name stands in the comparison so that a failure tells which case it was.
    expect([name, heardPlace((await probe(path)).tracks)]).toEqual([name, heard])
    // Checks that decoding takes the same track as probing chose: the hum or silence would stay
    // far below 1000.
    const loudest = (await decodePcm(path)).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    expect([name, loudest > 1000]).toEqual([name, name !== "quiet.mov"])
  }
})

test("a picture in a phone's own format is named as one, whatever it is called", async () => {
  // The first four bytes are the length of the box, 24, which is all of this text. The .jpg shows
  // that the brand decides, not the name.
  const head = "\0\0\0\x18ftypheic\0\0\0\0mif1heic"
  for (const name of ["photo.heic", "photo.jpg"]) {
    const { damage } = await probe(await write(name, head))
    expect(damage?.reason).toBe("It is an HEIC picture, and those can't be read. Save it as JPEG and use that one.")
  }
})

test("texts are told apart by what they hold, and what nobody can read is something else", async () => {
  // From picture 0 to 60 at 30 a second makes 2 seconds.
  const lottie = JSON.stringify({ v: "5.7.0", fr: 30, ip: 0, op: 60, w: 200, h: 100, layers: [] })
  // The byte order mark in front would make a bare JSON.parse fail, so it has to be dropped
  // before.
  expect(await probe(await write("logo.json", `\uFEFF${lottie}`))).toMatchObject({
    type: "lottie",
    format: "lottie",
    width: 200,
    height: 100,
    fps: 30,
    duration: 2,
  })
  for (const name of ["words.json", "words.srt"]) {
    expect(await probe(await write(name, '{"segments":[]}'))).toMatchObject({ type: "transcript", format: null })
  }
  expect(await probe(await write("broken.mp4", "no film"))).toMatchObject({ type: "other", format: null, tracks: [] })
  // The name alone makes it an image, whereas the broken film becomes other.
  expect(await probe(await write("broken.png", "no picture"))).toMatchObject({ type: "image" })
  // A path where nothing stands is an error for the caller, not a result with damage.
  await expect(probe(join(files.path, "gone.mp4"))).rejects.toThrow("ENOENT")
})

// The MP3 lacks the header that states its length, and the live WebM states none. The last two
// start at an hour and at two seconds, so their end is not their length.
test.each([
  ["talk.aac", ["-q:a", "1"]],
  ["talk.mp3", ["-q:a", "4", "-write_xing", "0"]],
  ["browser.webm", ["-c:a", "libopus", "-f", "webm", "-live", "1"]],
  ["since-noon.mkv", ["-c:a", "flac", "-output_ts_offset", "3600"]],
  ["late.mp4", ["-c:a", "aac", "-output_ts_offset", "2"]],
])("%s is as long as it plays, though it states no length or a wrong one", async (name, codec) => {
  // Quiet ends take few bytes, which misleads who goes by the size.
  const speech = source("aevalsrc='if(lt(t,20),random(0)*0.5,0)':d=60:s=44100")
  const { duration, damage } = await probe(await files.make(name, ...speech, ...codec))
  // Passes within half a second of 60. Noise fills 20 seconds and silence the other 40, so a guess
  // from the bytes of the loud part would be far too short.
  expect(duration).toBeCloseTo(60, 0)
  expect(damage).toBeUndefined()
})

// With faststart the index stands in front and survives the cut, so the film can tell how much is
// missing. Without it the index is at the end and is lost with the second half.
test.each([
  [
    "film.mp4",
    ["-movflags", "+faststart"],
    /^Only \d.* of its 4 s are there: it is damaged, or was copied only in part/,
  ],
  ["no-index.mp4", [], /^Its index is missing/],
  ["film.mkv", [], /^Only /],
  ["talk.mp3", ["-vn"], /^Only /],
  ["talk.wav", ["-vn"], /^It breaks off early/],
])("half of %s is named as damaged", async (name, options, reason) => {
  const film = [...source("testsrc2=s=320x180:r=25:d=4"), ...source("anoisesrc=d=4"), "-g", "25"]
  const whole = await files.make(name, ...film, ...options)
  const { damage, duration } = await probe(whole)
  // The whole file is checked first, so that the damage found afterwards can only come from the
  // cut.
  expect([damage, Math.round(duration!)]).toEqual([undefined, 4])
  await truncate(whole, Math.floor((await stat(whole)).size / 2))
  const cut = (await probe(whole)).damage
  expect(cut?.reason).toMatch(reason)
  // Half of the bytes isn't exactly half of the time, so the end may lie up to 1.2 seconds away
  // from 2.
  if (reason.source.startsWith("^Only")) expect(Math.abs(cut!.until! - 2)).toBeLessThan(1.2)
})

test("the last picture of a recorded screen may stand for long", async () => {
  for (const name of ["screen.mkv", "screen.mp4"]) {
    expect((await probe(await files.recording(name))).damage).toBeUndefined()
  }
})

test("a file is probed once, also after a restart, until it changes", async () => {
  const path = await files.make("kept.wav", ...SOUND)
  const cache = join(files.path, "probe-cache.json")
  const store = new ProbeStore(cache)
  keepProbes(store)
  const first = await probe(path)
  // Writes at once what the timer would write only after two seconds.
  await store.flush()

  // A fresh module has nothing in memory, so a right answer must come from the cache file.
  const restarted = async () => {
    vi.resetModules()
    const fresh = await import("./probe")
    fresh.keepProbes(new ProbeStore(cache))
    return fresh
  }
  // From here on each real probe fails, which tells a kept answer from a new one.
  vi.stubEnv("PELMOR_FFPROBE", "/nowhere/ffprobe")
  // The kept tracks have been through JSON, so the expected ones go the same way.
  expect((await (await restarted()).probe(path)).tracks).toEqual(JSON.parse(JSON.stringify(first.tracks)))
  // Another time makes the kept key unfit, and the probe has to ask the ffprobe that isn't there.
  await utimes(path, 1, 1)
  await expect((await restarted()).probe(path)).rejects.toThrow("ffprobe could not start")
  vi.unstubAllEnvs()
})

test("a film is not damaged because ffprobe was killed, nor the one before because it has its size and time", async () => {
  const path = await files.make("good.mkv", ...PICTURE)
  // The script kills itself, so it ends by a signal and without an exit code, which ask takes for
  // a passing failure.
  const killed = await write("ffprobe", "#!/bin/sh\nkill -9 $$\n")
  await chmod(killed, 0o755)
  vi.stubEnv("PELMOR_FFPROBE", killed)
  await expect(probe(path)).rejects.toThrow("good.mkv could not be read just now")
  vi.unstubAllEnvs()
  // The file is the same as a moment ago, so this also shows that the failure wasn't kept as its
  // answer.
  expect(await probe(path)).toMatchObject({ type: "video", tracks: [{ type: "video" }] })

  // Zeros take the place of the film with the same length and times, and the answer for the film
  // must not come back.
  const { atime, mtime, size } = await stat(path)
  await writeFile(path, Buffer.alloc(size))
  await utimes(path, atime, mtime)
  expect(await probe(path)).toMatchObject({ type: "other" })
})

test("of a damaged cache the good entries are kept, and past its limit the oldest go", async () => {
  const result: ProbeResult = { name: "a", path: "/a", type: "video", size: 1, format: null, tracks: [] }
  // The 7 is no entry and is dropped on loading, while its neighbour stays.
  const store = new ProbeStore(await write("mixed.json", JSON.stringify({ "/a": { key: "1:1", result }, "/x": 7 })))
  expect(await store.get("/a", "1:1")).toEqual(result)
  expect(await store.get("/a", "1:2")).toBeUndefined()
  expect(await store.get("/x", "")).toBeUndefined()
  // With "/a" these make 2001, one more than the limit, so "/a" goes as the oldest and "/0" just
  // stays.
  for (let i = 0; i < 2000; i++) await store.set(`/${i}`, "k", result)
  expect(await store.get("/a", "1:1")).toBeUndefined()
  expect(await store.get("/0", "k")).toEqual(result)
  // JSON that breaks off leaves an empty store instead of an error.
  const cut = new ProbeStore(await write("cut.json", '{"/a":{"key":"1'))
  expect(await cut.get("/a", "1:1")).toBeUndefined()
})
