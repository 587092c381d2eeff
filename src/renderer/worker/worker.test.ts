/*
 * Starts the built app once, exports the shared film once, and then checks the worker from
 * outside: through exports, through direct questions to it, and by decoding the resulting files
 * with ffmpeg. Most expected numbers follow from the film's code and media, so a change there has
 * to be carried over to here. Tests that need other code or change files write a project of their
 * own under the app's home; the others share the first project and must leave it as they found it.
 */
import { execFile } from "node:child_process"
import { createHash } from "node:crypto"
import { appendFile, copyFile, mkdir, readdir, readFile, stat, utimes, writeFile } from "node:fs/promises"
import { basename, join, resolve } from "node:path"
import { promisify } from "node:util"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { currentExport, exportOfCut } from "../../main/export/current-export"
import { cancelExport, exportScene, startExport } from "../../main/export/export-scene"
import type { Job } from "../../main/export/queue/job"
import { startTestApp, type TestApp } from "../../main/ipc/test-app"
import { readLogs } from "../../main/log/log"
import { ffmpeg, ffmpegPath } from "../../main/media/ffmpeg"
import { turnSideways } from "../../main/media/test-media"
import type { WorkerCalls } from "../../shared/worker/calls"
import { COLORS, TONE_AT, writeFilm } from "./test-film"

// The hidden worker of the whole built app, at work on a film with one of everything.

const FPS = 30

let on: TestApp
let project: string
let dir: string
let film: Exported

// The order matters: the folder has to be there before the film is written, and the project has to
// be open before it can be exported. The app is taken from "dist" under the working directory, so
// it must be built first.
beforeAll(async () => {
  on = await startTestApp({ dialogs: {} as never, system: {} as never }, resolve("dist"))
  dir = join(on.home, "film")
  await mkdir(dir)
  await writeFilm(dir)
  project = (await on.app.services.projects.open(dir)).id
  film = await exported("film.mp4")
})
afterAll(() => on.close())

/**
 * The order is spread last, so a projectId in it takes the place of the shared project. Since it
 * is typed as a plain object, the compiler does not check its fields against the method.
 */
const ask = <Name extends keyof WorkerCalls>(method: Name, order: object) =>
  on.app.services.worker.ask(method, { projectId: project, ...order } as Parameters<WorkerCalls[Name]>[0])

interface Exported {
  path: string
  /** A print of each frame as it went to the encoder. */
  frames: string[]
}

/**
 * Watches the frames on their way to the encoder, so they can be compared exactly, without the
 * losses of a codec. The spy doesn't look at which job a frame belongs to, so no other export may
 * run meanwhile.
 */
async function exported(name: string, film = project): Promise<Exported> {
  const frames: string[] = []
  const { exporter } = on.app.services
  // Taken before the spy is set, or the spy would call itself. It is loose from its object here,
  // hence the call with the exporter as `this`.
  const { writeFrame } = exporter
  const spy = vi.spyOn(exporter, "writeFrame").mockImplementation((job, frame, index) => {
    // Stored by index, so the order in which frames arrive makes no difference.
    frames[index] = createHash("sha1").update(frame).digest("hex")
    return writeFrame.call(exporter, job, frame, index)
  })
  const job = await exportScene(on.app.services, film, "main", name)
  await job.finished
  spy.mockRestore()
  return { path: job.path, frames }
}

async function decoded(path: string, ...args: string[]): Promise<Buffer> {
  // Raw pictures are bytes, not text, and soon exceed the 1 MiB that execFile allows by default:
  // 1280 by 720 in RGB is about 2.8 MB.
  const options = { encoding: "buffer", maxBuffer: 1 << 30 } as const
  const run = promisify(execFile)
  return (await run(ffmpegPath(), ["-v", "error", "-i", path, ...args, "-"], options)).stdout
}

/** How bright each pixel is, in the encoder's scale. */
function brightness(path: string, filter = "null"): Promise<Buffer> {
  // Brings PNGs and video frames to the same matrix and range before comparing them, and keeps
  // only the luma plane: one byte per pixel.
  const planes = `${filter},scale=out_color_matrix=bt709:out_range=tv,format=yuv420p,extractplanes=y`
  return decoded(path, "-vf", planes, "-frames:v", "1", "-f", "rawvideo")
}

/**
 * Each call writes over the same file, so a path is good only until the next call. Read the
 * picture before saving another.
 */
async function saved(png: Uint8Array): Promise<string> {
  const path = join(on.home, "picture.png")
  await writeFile(path, png)
  return path
}

/** Gives the colours of a picture by their place. */
async function colorsOf(png: Uint8Array): Promise<(x: number, y: number) => number[]> {
  // A PNG starts with 8 bytes of signature, then the length and name of its first chunk, 4 bytes
  // each. The width follows at byte 16, big-endian.
  const width = Buffer.from(png).readUInt32BE(16)
  const pixels = await decoded(await saved(png), "-f", "rawvideo", "-pix_fmt", "rgb24")
  return (x, y) => [...pixels.subarray((y * width + x) * 3, (y * width + x) * 3 + 3)]
}

/**
 * The largest difference at any one place: [255, 0, 0] and [250, 3, 0] give 5. The length of `a`
 * counts. If `b` is shorter the result is NaN, which fails every toBeLessThan; if it is longer,
 * its rest is ignored.
 */
function farthest(a: ArrayLike<number>, b: ArrayLike<number>): number {
  let most = 0
  for (let i = 0; i < a.length; i++) most = Math.max(most, Math.abs(a[i]! - b[i]!))
  return most
}

test("an export's frames are the same each time, and are what captures show", async () => {
  // 1.5 s at 30 fps.
  expect(film.frames).toHaveLength(45)
  expect((await exported("again.mp4")).frames).toEqual(film.frames)

  // The clip begins at 0.5 s and changes its colour at 1.3 s.
  const times = [0, 14 / FPS, 0.5, 38 / FPS, 1.3]
  // The times stand on both sides of each change: frames 14 and 15 around the clip's entry, 38 and
  // 39 around its change of colour. A picture that is one frame off would show the wrong side.
  const { images } = await ask("capture", { id: "main", times, separate: true })
  for (const [i, time] of times.entries()) {
    const capture = await brightness(await saved(images[i]!.png))
    // Rounded because a time such as 1.3 * 30 need not come out as a whole number, while ffmpeg
    // compares with the frame's number.
    const frame = await brightness(film.path, `select=eq(n\\,${Math.round(time * FPS)})`)
    expect(frame).toHaveLength(capture.length)
    expect(farthest(capture, frame), `at ${time} s`).toBeLessThan(60)
  }

  // The picture at 0.5 s. The moving box then reaches from x 150 to 250, so the place at x 200
  // lies in it.
  const color = await colorsOf(images[2]!.png)
  for (const [what, x, y, wanted] of COLORS) {
    expect(farthest(wanted, color(x, y)), `${what} is ${color(x, y)}`).toBeLessThan(30)
  }
})

// Each case is exported twice, as footage that may skip drawing and as footage that may not, and
// the prints of all frames must be equal. The size is that of the encoded footage, the frame that
// of the scene; the remaining arguments go to the encoder.
test.each<[what: string, size: string, frame: [number, number], ...args: string[]]>([
  ["in its own size", "320x180", [320, 180]],
  ["with rows that no pass fits", "204x116", [204, 116]],
  ["half as large, in colours of older films", "640x360", [320, 180], "-colorspace", "smpte170m", "-r", "25"],
  ["a quarter as large", "1280x720", [320, 180], "-r", "60"],
  ["from a camera held upright", "320x180", [180, 320]],
  ["in all the range of its numbers", "320x180", [320, 180], "-color_range", "pc"],
])("a frame that is nothing but footage is what drawing gives, %s", async (what, size, [width, height], ...args) => {
  const footage = join(on.home, `${what}.mp4`)
  // Noise that changes with each frame leaves no flat areas in which a slight error of scaling,
  // colour or timing could hide. 0.8 s at 30 fps gives the 24 frames expected below.
  const noise = `testsrc2=s=${size}:r=30:d=0.8,noise=alls=40:allf=t`
  await ffmpeg(["-f", "lavfi", "-i", noise, "-pix_fmt", "yuv420p", "-c:v", "libx264", ...args, footage])
  // Only the upright case has a frame taller than wide. Its footage is encoded lying, at 320 by
  // 180, and turned afterwards.
  if (height > width) await turnSideways(footage)
  const frames: string[][] = []
  // What lies beside the frame has all of it drawn; a title has some frames drawn in any case.
  for (const beside of ["", `<rect x={-9} width={4} height={4} fill="#fff" end={0.8} />`]) {
    // The count of results so far, 0 or 1, gives each of the two variants a folder of its own.
    const dir = join(on.home, `${what}${frames.length}`)
    await mkdir(join(dir, "assets"), { recursive: true })
    await copyFile(footage, join(dir, "assets/shot.mp4"))
    await writeFile(
      join(dir, "index.tsx"),
      `export default () => (
        <stage><scene id="main" width={${width}} height={${height}} fps={30} fill="#123">
          <video src="shot.mp4" width={${width}} height={${height}} end={0.8} />
          <text start={0.2} end={0.5} fontSize={40} color="#fff">Shore</text>
          ${beside}
        </scene></stage>
      )`,
    )
    const { id } = await on.app.services.projects.open(dir)
    frames.push((await exported("film.mp4", id)).frames)
  }
  expect(frames[0]).toHaveLength(24)
  // The rectangle reaches from x -9 to -5, outside the frame, so it may change how a frame is made
  // but none of its pixels.
  expect(frames[0]).toEqual(frames[1])
})

// Uses its own copy of the film, since it rewrites the files that the export was made from.
test("an export is the scene as it is until its code, or any file that it was made from, is another one", async () => {
  const place = join(on.home, "current")
  await mkdir(place)
  await writeFilm(place)
  const { services } = on.app
  const { id } = await services.projects.open(place)
  const current = async () => (await currentExport(services, id, "main"))?.path
  const job = await exportOfCut(services, id, "main")
  await job.finished
  expect(await current()).toBe(job.path)
  // The clip and the captions get their old bytes back with a new modification time, which alone
  // must make the export outdated. Only the code gets another content.
  for (const name of ["clip.mov", "said.json", "index.tsx"]) {
    const file = join(place, name)
    const { mtime } = await stat(file)
    const text = await readFile(file)
    // Another sentence under the same name: no code tells of it.
    await writeFile(file, name === "index.tsx" ? String(text).replace("#202020", "#303030") : text)
    expect([name, await current()]).toEqual([name, undefined])
    await writeFile(file, text)
    // With content and time as before, the export has to count as current again. So the state of
    // the files decides, not that they were once written to. The name is part of the comparison to
    // show which file failed.
    await utimes(file, mtime, mtime)
    expect([name, await current()]).toEqual([name, job.path])
  }
  // The export itself is checked too: once its file was altered it is no longer found, and the
  // next export gets a name of its own.
  await appendFile(job.path, "more")
  expect(await current()).toBeUndefined()
  expect(basename((await exportOfCut(services, id, "main")).path)).toBe("main 2.mp4")
})

// Captions may change once frames are being made, but footage may not: the export has to fail with
// a message that names the file.
test.each([
  ["said.json", { state: "done" }],
  ["clip.mov", { state: "failed", error: "clip.mov was replaced while it was being exported. Export again." }],
])("an export during which %s is replaced ends as it should", async (name, end) => {
  const { services } = on.app
  const { mtime } = await stat(join(dir, name))
  // Waits for the first finished frame, so that the export has surely begun. Only the modification
  // time is changed; the content stays.
  const stop = services.exporter.queue.onJob(({ framesDone }) => {
    if (framesDone > 0) void utimes(join(dir, name), mtime, new Date())
  })
  const job = await exportScene(services, project, "main", "replaced.mp4", { replace: true })
  // The failure is expected in one case and is read from the job below, so the rejection must not
  // end the test here.
  await job.finished.catch(() => {})
  // The listener goes first, so that it can't touch the file again after its time is put back.
  // Later tests use the same film.
  stop()
  await utimes(join(dir, name), mtime, mtime)
  expect(job).toMatchObject(end)
})

test("a codec with finer colours shows the same film", async () => {
  const config = { format: "mov", video: { codec: "prores" } } as const
  const path = join(dir, "film.mov")
  const job = startExport(on.app.services, { projectId: project, sceneId: "main", path, config })
  await job.finished
  expect(job).toMatchObject({ state: "done", framesDone: 45 })
  // Frame 15 is the first with the clip in it. Both files are brought to 8 bits by the same
  // filter, so their different depths don't count as a difference.
  const [fine, plain] = await Promise.all([path, film.path].map((file) => brightness(file, "select=eq(n\\,15)")))
  expect(farthest(fine!, plain!)).toBeLessThan(60)
})

test("sound starts when it should", async () => {
  const bytes = await decoded(film.path, "-vn", "-ac", "1", "-ar", "48000", "-f", "f32le")
  // Copied first, because a Buffer may start anywhere in its memory, while a Float32Array needs an
  // offset that is a multiple of 4.
  const samples = new Float32Array(new Uint8Array(bytes).buffer)
  // The tone reaches 0.5, so 0.05 passes over faint noise from the codec. With no tone at all the
  // index is -1, which lands about a second off and fails below.
  const first = samples.findIndex((sample) => Math.abs(sample) > 0.05)
  expect(Math.abs(first / 48000 - TONE_AT)).toBeLessThan(0.005)
})

test("a see-through scene stays so, also beside it where the file has another shape", async () => {
  const place = join(on.home, "portrait")
  await mkdir(place)
  // The file is upright while the scene is wide. Fitted to a width of 180, the scene is 180 * 180
  // / 320 = 101 px high and lies in the middle, from about y 109 to 211.
  const video = { codec: "prores", profile: "4444", width: 180, height: 320 }
  await writeFile(
    join(place, "package.json"),
    JSON.stringify({ pelmor: { export: { main: { format: "mov", video } } } }),
  )
  await writeFile(
    join(place, "index.tsx"),
    `export default () => (
      <stage>
        <scene id="main" width={320} height={180}>
          <rect width={320} height={180} fill="#ff0000" opacity={0.5} end={0.1} />
        </scene>
      </stage>
    )`,
  )
  const { id } = await on.app.services.projects.open(place)
  const job = await exportScene(on.app.services, id, "main")
  await job.finished
  const pixels = await decoded(job.path, "-frames:v", "1", "-f", "rawvideo", "-pix_fmt", "rgba")
  expect(pixels).toHaveLength(180 * 320 * 4)
  const at = (x: number, y: number) => pixels.subarray((y * 180 + x) * 4, (y * 180 + x) * 4 + 4)
  // Half opacity is an alpha of 128 with the red still at 255, so colours are not multiplied by
  // their alpha.
  expect(farthest(at(90, 160), [255, 0, 0, 128])).toBeLessThan(6)
  // Above and below the scene, at y 100 and 220, the file must be fully transparent, not black.
  expect([at(90, 100)[3], at(90, 220)[3]]).toEqual([0, 0])
})

test("what a scene consists of is known without a picture of it", async () => {
  const scene = { id: "main" }
  expect(await ask("export:check", scene)).toEqual({ offline: [] })
  expect(await ask("audio-plan", scene)).toMatchObject({
    duration: 1.5,
    clips: [{ at: 0.5, source: "index.tsx:clip" }],
  })
  // "15f" is 0.5 s at 30 fps, so the range lasts 0.9 s and its times count from there: the clip at
  // 0.5 s comes to 0, the word at 1 s to 0.5. The word before it starts ahead of the range and is
  // left out. The three shapes are the three rectangles.
  expect(await ask("handoff", { ...scene, range: ["15f", 1.4] })).toMatchObject({
    scene: { name: "main", duration: expect.closeTo(0.9) },
    clips: [{ element: "index.tsx:clip", at: 0 }, { element: "index.tsx:still" }],
    words: [{ text: "there", start: 0.5 }],
    left: { "HTML layers": 1, "Lottie animations": 1, shapes: 3, text: 1 },
  })
  await expect(ask("handoff", { ...scene, range: [9, 10] })).rejects.toThrow("The range starts at 9 s")
})

// Covers the stages an export can be in when it is canceled. The last one waits for more than 20
// of the 45 frames, so there is a partly written film to remove.
test.each<[when: string, isReached: (job: Job) => boolean]>([
  ["at once", () => true],
  ["as the encoder starts", ({ state }) => state === "rendering"],
  ["while frames are drawn", ({ framesDone }) => framesDone > 20],
])("a cancel %s leaves nothing behind", async (_when, isReached) => {
  // The folder is there already, since the shared film was exported into it at the start.
  const before = await readdir(join(dir, "exports"))
  const since = Date.now()
  const job = await exportScene(on.app.services, project, "main", "canceled.mp4")
  // Handles the rejection from the beginning. It can come while the test still waits, and would
  // otherwise count as unhandled.
  job.finished.catch(() => {})
  // Asks every 2 ms, because a state may last only a moment.
  await vi.waitUntil(() => isReached(job), { interval: 2, timeout: 60_000 })
  expect(cancelExport(on.app.services, job.id)).toBe(true)
  await expect(job.finished).rejects.toMatchObject({ code: "canceled" })
  expect(await readdir(join(dir, "exports"))).toEqual(before)
  // The worker has let go of the project.
  await vi.waitFor(() => {
    // The log line may come later than the job's end, so it is asked for repeatedly. `since` keeps
    // out the lines of earlier cancels, which makes exactly one the right number.
    expect(readLogs({ source: "worker", since, contains: "export: canceled" })).toHaveLength(1)
  })
})

test("agents learn what a project holds, how it moves and that nothing is wrong with it", async () => {
  const { scenes, fontFamilies } = await ask("context", {})
  expect(scenes).toMatchObject([{ id: "main", width: 1280, height: 720, fps: 30, duration: 1.5 }])
  expect(fontFamilies).toContain("Inter")
  // The nine are the elements placed directly in the scene; paints, effects and the HTML inside
  // the page are not counted.
  expect(await ask("check", { id: "main" })).toMatchObject({ stats: { nodes: 9, duration: 1.5 }, issues: [] })

  const { windows, images } = await ask("motion", { id: "moving" })
  expect(windows).toEqual([{ what: "first second", start: 0, end: 1 }])
  expect(images.map(({ timecode }) => timecode)).toEqual(["0f-15f", "17f-01s"])
  await expect(ask("capture", { id: "moving" })).rejects.toThrow(`"moving" is a <rect>, not a scene`)
})

test("a capture shows the last frame at the scene's end, and tells that there is nothing behind it", async () => {
  // Frame 44 is the last of 45, at 1 s and 14 frames. The end itself, 1.5 s, would be frame 45, so
  // it has to give the same picture.
  const { images } = await ask("capture", { id: "main", times: [1.5, 44 / FPS], separate: true })
  expect(images.map(({ timecode }) => timecode)).toEqual(["01s14f", "01s14f"])
  expect(images[0]!.png).toEqual(images[1]!.png)
  await expect(ask("capture", { id: "main", times: [0, 1.6] })).rejects.toThrow(
    "times[1] (1.6 s) is behind the end of the scene, which lasts 1.5 s.",
  )
})

test("the project draws at the size of its canvas from the first frame on", async () => {
  const place = join(on.home, "drawn")
  await mkdir(place)
  await writeFile(
    join(place, "index.tsx"),
    `import { useTicker } from "@pelmor/jsx"
    import { createEffect } from "solid-js"
    export default () => {
      const { time } = useTicker()
      const draw = ({ element }) => createEffect(() => {
        const context = element.getContext("2d")
        context.fillStyle = time() < 1 ? "#ff0000" : "#0000ff"
        context.fillRect(0, 0, 960, 540)
      })
      return <stage><scene id="main"><rect end={1} /><surfacePaint ref={draw} /></scene></stage>
    }`,
  )
  const { id } = await on.app.services.projects.open(place)
  const { images } = await ask("capture", { projectId: id, id: "main", separate: true })
  const color = await colorsOf(images[0]!.png)
  // The fill of 960 by 540 has to end at 640 by 360 in the capture, two thirds of its size. The
  // three places lie 10 px inside and outside these edges, which would move if the canvas had
  // another size at first and were stretched.
  expect([color(630, 350), color(650, 350), color(630, 370)]).toEqual([[255, 0, 0], [0, 0, 0], [0, 0, 0]]) // biome-ignore format: a list
})

test("a check names what is wrong with a scene, the picture as a whole first", async () => {
  const place = join(on.home, "faulty")
  await mkdir(place)
  // Written for its media and captions; the code is replaced right after.
  await writeFilm(place)
  await writeFile(
    join(place, "index.tsx"),
    `import { useTicker } from "@pelmor/jsx"
    export default () => {
      const { time } = useTicker()
      return <stage id="stage">
        <scene id="main" fps={24}>
          <marker id="late" time={9} />
          <video id="talk" src="clip.mov" keep={[[0, 0.5], [1.2, 0.3]]} />
          <captions id="said" follow="talk" src="said.json" />
          <rect id="box" start={1} end={1.5} fill="#fff" opacity={Math.max(0, time() - 1)}>
            <shaderPaint id="paint" wgsl="fn main() {}" />
          </rect>
        </scene>
      </stage>
    }`,
  )
  const { id } = await on.app.services.projects.open(place)
  const { issues } = await ask("check", { projectId: id, id: "main" })
  // The whole list is compared, so the order counts and a further warning fails the test. The
  // first issue belongs to no element, hence the optional node.
  expect(issues.map(({ code, node, message }) => [code, node?.replace("index.tsx:", ""), message])).toEqual([
    ["black-frames", undefined, "1 span(s) where nothing visual is scheduled"],
    ["frame-rate-mismatch", "main", expect.stringContaining("runs at 24 fps but its footage (clip.mov) is 30 fps")],
    ["source-warning", "late", expect.stringContaining("is past the end of the scene (1.5 s)")],
    ["shader-error", "paint", expect.stringContaining("The shader has no fragment entry point")],
    ["cut-warning", "talk", expect.stringMatching(/^keep\[1\] .* Those ranges are skipped. Fix them in keep.$/)],
    [
      "cut-warning",
      "talk",
      expect.stringContaining(`1 cut edge of talk fall inside words, which clips speech: keep[0] ends`),
    ],
  ])
  // The clip's only valid piece ends at 0.5 s and the box starts at 1 s. That cut also falls
  // inside the first word, which lasts from 0 to 1 s.
  expect(issues[0]!.ranges).toEqual([{ start: 0.5, end: 1 }])
})

test("a film that lacks a font, a picture of its animation or its data is exported only if the person says so", async () => {
  const place = join(on.home, "lacking")
  await mkdir(join(place, "assets"), { recursive: true })
  // The animation refers to a picture file that is never written, so one of its parts is lacking.
  const picture = { id: "logo", w: 10, h: 10, u: "images/", p: "logo.png", e: 0 }
  const animation = { fr: 30, ip: 0, op: 30, w: 10, h: 10, layers: [], assets: [picture] }
  await writeFile(join(place, "assets", "intro.json"), JSON.stringify(animation))
  await writeFile(join(place, "package.json"), `{ "main": "index.tsx" }`)
  // Writes the code anew with something to run in the component and further elements. Its first
  // text names a missing font too, but with others to fall back on, so it must not be reported.
  const write = (hold: string, elements = "") =>
    writeFile(
      join(place, "index.tsx"),
      `import { createEffect } from "solid-js"
      import { useTicker } from "@pelmor/jsx"
      const wait = () => Promise.reject(new Error("The server is down"))
      export default () => {
        const { time, hold } = useTicker()
        ${hold}
        return <stage>
          <scene id="main" width={64} height={36}>
            <text id="sure" end={1} fontFamily="No Such Font, Georgia, serif">Title</text>
            ${elements}
          </scene>
        </stage>
      }`,
    )
  await write(
    "hold(wait)",
    `<text id="title" end={1} fontFamily="No Such Font">Title</text><lottie id="intro" src="intro.json" end={1} />`,
  )
  const { id } = await on.app.services.projects.open(place)
  const { offline } = await ask("export:check", { projectId: id, id: "main" })
  expect(offline.map(({ kind, name, clips }) => [kind, name, clips])).toEqual([
    ["font", "No Such Font", ["title"]],
    ["parts", "intro.json", ["intro"]],
    ["data", "data", ["main"]],
  ])
  const { issues } = await ask("check", { projectId: id, id: "main" })
  const found = issues.filter(({ code }) => code === "source-error").map(({ message }) => message)
  // Both ways of asking must give the same reasons. They are sorted because their order may
  // differ.
  expect(found.sort()).toEqual(offline.map(({ reason }) => reason).sort())

  // Exports and gives how it ended. The error is read from the job, so that a refused export and a
  // finished one can be compared alike.
  const written = async (allowOffline: boolean) => {
    const job = await exportScene(on.app.services, id, "main", undefined, { allowOffline, isBeside: true })
    await job.finished.catch(() => {})
    return [job.state, job.error, job.offline?.length]
  }
  expect(await written(false)).toEqual(["failed", expect.stringContaining("No Such Font isn't installed"), 3])
  expect(await written(true)).toEqual(["done", undefined, 3])

  // Only a later frame asks for it.
  await write("createEffect(() => { if (time() > 0.5) hold(wait) })")
  // The project is open already, so the new code has to be compiled before the next export. It no
  // longer has the title or the animation, which leaves one thing lacking instead of three.
  await on.app.services.projects.compile(id)
  expect(await written(false)).toEqual(["failed", expect.stringContaining("The server is down"), 1])
  expect(await written(true)).toEqual(["done", undefined, 1])
})

test("a check names an end in black, whatever goes on without a picture", async () => {
  const place = join(on.home, "ending")
  await mkdir(place)
  await writeFilm(place)
  // Writes a scene around the given elements and gives each issue's message up to its first comma,
  // with its first range.
  const found = async (film: string, fill = "") => {
    const scene = `<scene id="main" ${fill}>${film}</scene>`
    await writeFile(join(place, "index.tsx"), `export default () => <stage>${scene}</stage>`)
    const { id } = await on.app.services.projects.open(place)
    const { issues } = await ask("check", { projectId: id, id: "main" })
    return issues.map(({ message, ranges }) => [message.split(",")[0], ranges?.[0]])
  }
  // The clip lasts 2 s. As a picture it ends at 2 s, and as a sound from 1 s on it ends at 3 s,
  // which leaves the last second black.
  const sound = `<audio src="clip.mov" start={1} />`
  const narrated = `${sound}<captions src="said.json" end={3} />`
  const black = ["It ends in black: no picture is scheduled for the last 1 s", { start: 2, end: 3 }]
  expect(await found(`<video src="clip.mov" />${sound}`)).toEqual([black])
  // Captions up to 3 s don't count as a picture, nor does a black fill. A white fill does, and a
  // scene with no picture at all is not said to end in black.
  expect(await found(`<video src="clip.mov" />${narrated}`)).toEqual([black])
  expect(await found(`<video src="clip.mov" />${narrated}`, `fill="black"`)).toEqual([black])
  expect(await found(`<video src="clip.mov" />${narrated}`, `fill="#fff"`)).toEqual([])
  expect(await found(narrated)).toEqual([])
})

test("a check raises no alarm in a film with more fades than it looks at", async () => {
  const place = join(on.home, "fades")
  await mkdir(place)
  // Each box lasts a second and starts at an opacity of 0: the one from 5 to 6 s has 0 at 5 s and
  // 0.5 at 5.5 s. Looked at only in its first frame, it would seem invisible.
  const boxes = Array.from({ length: 120 }, (_, i) => {
    return `<rect start={${i}} end={${i + 1}} fill="#fff" opacity={Math.max(0, Math.min(1, time() - ${i}))} />`
  })
  await writeFile(
    join(place, "index.tsx"),
    `import { useTicker } from "@pelmor/jsx"
    export default () => {
      const { time } = useTicker()
      return <stage><scene id="main"><rect end={1} fill="#fff" opacity={time() * 0} />${boxes.join("")}</scene></stage>
    }`,
  )
  const { id } = await on.app.services.projects.open(place)
  const { issues } = await ask("check", { projectId: id, id: "main" })
  // The one issue is for the rectangle whose opacity is time() * 0, so it never shows.
  expect(issues.map(({ code }) => code)).toEqual(["transparent"])
})

test("pictures of media come on sheets, filmstrips and waveforms", async () => {
  const { images } = await ask("capture", { id: "main", separate: true })
  const { png } = images[0]!
  const [blue, black, grey] = [
    [0, 0, 255],
    [0, 0, 0],
    [68, 68, 68],
  ]

  const [sheet] = await ask("sheets", { images: [{ png }] })
  expect(sheet).toMatchObject({ from: 0, to: 0 })
  const onSheet = await colorsOf(sheet!.png)
  // The picture starts 4 px from the sheet's edges in its full size. The first place lies above
  // it, the second on the corner of the still at x 640, the third just right of its 1280 px. Grey
  // 68 is the #444 behind the cells.
  expect([onSheet(4 + 639, 3), onSheet(4 + 640, 4), onSheet(4 + 1280, 4)]).toEqual([grey, blue, grey])

  // The first cell has no frame and the third isn't in the list, so both stay black. In the
  // second, the still begins at 336 / 2 = 168 and is 84 wide, which takes in x 200.
  const strip = { frames: [null, png], scale: 1, aspect: 16 / 9, secPerCell: 1, fps: 30, start: 0 }
  const onStrip = await colorsOf(await ask("filmstrip", strip))
  // The still lies right of the middle of each cell, which is 336 wide below a ruler of 28.
  expect([onStrip(200, 40), onStrip(336 + 200, 40), onStrip(672 + 200, 40)]).toEqual([black, blue, black])

  // 850 peaks at full level, then 50 at zero. The silence covers the last 20 of the loud ones, so
  // its tint lies on white: 64 * 0.4 + 255 * 0.6 gives 179.
  const peaks = new Uint8Array(900).fill(255, 0, 850)
  const sound = { peaks, silences: [{ start: 830, end: 850 }], scale: 1, duration: 70, fps: 30, start: 0 }
  const onWave = await colorsOf(await ask("waveform", sound))
  // A row holds 840 peaks: the silence goes on in the second.
  expect([onWave(100, 40), onWave(1670, 40), onWave(5, 196 + 40), onWave(30, 196 + 40)]).toEqual([
    [255, 255, 255],
    [255, 179, 179],
    [255, 179, 179],
    black,
  ])
})
