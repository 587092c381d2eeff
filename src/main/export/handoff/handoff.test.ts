/*
 * Tests handoffs from the parts up to the handler: formats told by path, start timecodes, refusals
 * of empty plans, and the files themselves. Most tests call a part directly with a plan from
 * planOf; the last two go through the handler with a fake host. They share one folder, and the
 * test that expects main.srt needs that name to be free at first.
 */
import { existsSync } from "node:fs"
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { HandoffFormat } from "../../../shared/handoff/format"
import { handoffFormat } from "../../../shared/handoff/format"
import type { HandoffPlan } from "../../../shared/handoff/plan"
import { testFolder } from "../../media/test-media"
import { handoffHandlers } from "../handlers/handoff"
import type { HandoffHost } from "./export-handoff"
import { timecodeSeconds } from "./timecode"
import { clipOf, planOf, readFcpxml, readXmeml } from "./timeline/test-timeline"
import { HandoffError, handoffText, writeHandoff } from "./write-handoff"

const folder = testFolder()
const NTSC = 30000 / 1001

/**
 * The words touch and end in a full stop, so they make exactly one cue.
 */
const HELLO: Partial<HandoffPlan> = {
  words: [
    { text: "Hello", start: 0.5, end: 0.8 },
    { text: "there.", start: 0.8, end: 1.3 },
  ],
  captions: 1,
}

// The ending of the last path segment decides, in either case, so a folder named x.srt doesn't
// count.
test.each([
  ["/x/cut.FCPXML", "fcpxml"],
  ["/x/main.scene.srt", "srt"],
  ["/x/video.mp4", undefined],
  ["/x.srt/video", undefined],
])("%s is a file of %s", (path, format) => {
  expect(handoffFormat(path)).toBe(format)
})

// An hour at 30 numbers a second counts 108000 frames, which last 3603.6 s at 30000/1001.
// Drop-frame labels skip 2 numbers in 54 of the 60 minutes, so the same hour is 108000 - 108 =
// 107892 frames. At 60000/1001 it is 4 numbers, hence 215784. At 25 a semicolon changes nothing.
test.each([
  ["01:00:00:00", 25, 3600],
  ["01:00:00:00", NTSC, 3603.6],
  ["01:00:00;00", NTSC, 107892 / NTSC],
  [" 01:00:00,00 ", 29.97, 107892 / NTSC],
  ["00:01:00;02", 29.97, 1800 / NTSC],
  ["00:10:00;00", 29.97, 17982 / NTSC],
  ["01:00:00;00", 60000 / 1001, 215784 / (60000 / 1001)],
  ["01:00:00;00", 25, 3600],
  ["00:00:01:15", 29.97, 1.5015],
])("the timecode %s at %d frames a second is %d s", (label, fps, seconds) => {
  expect(timecodeSeconds(label, fps)).toBeCloseTo(seconds, 6)
})

test("what is no timecode counts nothing", () => {
  // Undefined and not 0, because 0 is a valid start that would be kept as a timecode.
  expect([timecodeSeconds("garbage", 25), timecodeSeconds("01:00:00:00", undefined)]).toEqual([undefined, undefined])
})

// The caption rows tell three cases apart: no captions in the scene, captions that could not be
// made, and captions without words in the range. In the last row a sound clip without sound counts
// as no clip.
test.each<[HandoffFormat, Partial<HandoffPlan>, RegExp]>([
  ["srt", {}, /^Scene main has no <captions> to export\. Add one/],
  [
    "srt",
    {
      words: HELLO.words,
      offline: [{ kind: "captions" as const, src: "", name: "captions", clips: [], reason: "No network." }],
    },
    /^The captions can't be made: No network\.$/,
  ],
  ["vtt", { captions: 1 }, /^The captions in scene main have no words in the range\./],
  ["fcpxml", {}, /^Scene main has no video, still or sound clip in the range/],
  ["xml", { clips: [clipOf("/a.mp3", 0, 1, { kind: "audio", hasAudio: false })] }, /^Scene main has no video, still/],
])("an empty .%s is refused", async (format, plan, sentence) => {
  // One call is checked twice below, since a rejected promise can be awaited again.
  const written = writeHandoff(planOf([], {}, plan), format, join(folder.path, "refused", `a.${format}`))
  await expect(written).rejects.toThrow(HandoffError)
  await expect(written).rejects.toMatchObject({ code: "invalid-input", message: expect.stringMatching(sentence) })
  // The refusal must come before anything touches the disk, so not even the folder was made.
  expect(existsSync(join(folder.path, "refused"))).toBe(false)
})

test("a caption file's facts", async () => {
  const { result } = await handoffText(planOf([], {}, HELLO), "srt")
  // The duration is not that of the words, which end at 1.3. The rate is given both rounded and as
  // an exact fraction.
  expect(result).toEqual({ format: "srt", cues: 1, duration: 5.6, fps: 29.97, frameRate: "30000/1001" })
})

test("timelines say what their files are", async () => {
  // A real file gives the probe something to find: mono sound at 44100 Hz, a drop-frame start and
  // an ampersand in the name.
  const film = await folder.make(
    "take & 1.mov",
    ...["-f", "lavfi", "-i", "testsrc=s=320x180:r=30000/1001:d=2", "-f", "lavfi", "-i", "sine=r=44100:d=2"],
    ...["-c:v", "mpeg4", "-c:a", "pcm_s16le", "-ac", "1", "-timecode", "01:00:00;00"],
  )
  // The second file does not exist; it must still be linked, only without facts.
  const plan = planOf([clipOf(film, 0, 1, { sourceIn: 0.5, styled: true }), clipOf("/gone.mp4", 1, 2)])
  const out = join(folder.path, "new folder", "cut.fcpxml")
  const written = await writeHandoff(plan, "fcpxml", out)
  expect(written).toMatchObject({ path: out, clips: 2, warnings: [expect.stringMatching(/^1 clip\(s\) are moved/)] })

  const fcpxml = readFcpxml(await readFile(out, "utf8"))
  // The label stands for frame 107892, and a frame lasts 1001/30000 s, so the start is 107892 ×
  // 1001 = 107999892 over 30000. Two seconds are 60 frames, hence 60060.
  expect(fcpxml("//asset")).toMatchObject([
    { start: "107999892/30000s", duration: "60060/30000s", audioChannels: "1", audioRate: "44100" },
    { name: "gone", start: "0s" },
  ])
  // XPath counts from 1, and the first format is the sequence's own, so the second is the film's.
  expect(fcpxml("//format[2]")).toMatchObject([{ width: "320", height: "180", frameDuration: "1001/30000s" }])
  const { text } = await handoffText(plan, "xml")
  expect(
    readXmeml(text)("//file[1]/timecode/*[not(*)]")
      .slice(0, 3)
      .map((node) => node.text),
  ).toEqual(["01:00:00;00", "107892", "DF"])
})

/** Asks as a window does, of an app whose worker resolves every scene as a short greeting. */
function handoffCall(dir: string) {
  const asked: unknown[] = []
  const host: HandoffHost = {
    projects: { get: () => ({ id: "p1", dir, name: "Film", openedAt: 0 }), ensureCompiles: async () => {} },
    worker: {
      ask: async (...call) => {
        asked.push(call)
        // The cast fits whatever answer type ask has for a question.
        return planOf([], {}, HELLO) as never
      },
    },
    exporter: { makeWay: async () => false },
  }
  const { "project:handoff": handoff } = handoffHandlers(host)
  // The handler throws at once on an unknown format; the async wrapper turns that into a rejection
  // that a test can await.
  return { asked, handoff: async (...call: Parameters<typeof handoff>) => handoff(...call) }
}

test("a handoff keeps the files that are there", async () => {
  const { asked, handoff } = handoffCall(folder.path)
  const first = join(folder.path, "exports", "main.srt")
  expect(await handoff("project", "main", "srt", "")).toMatchObject({ path: first, cues: 1 })
  // The real call also has a range of undefined, which toEqual treats as absent.
  expect(asked).toEqual([["handoff", { projectId: "p1", id: "main" }]])

  // Either may be the first to find a free name.
  const others = await Promise.all([handoff("project", "main", "srt"), handoff("project", "main", "srt", first)])
  // Both ask for main.srt, which is taken, so each gets a number and names the kept file in
  // keptExisting.
  expect(others.toSorted((a, b) => a.path.localeCompare(b.path))).toMatchObject([
    { path: join(folder.path, "exports", "main 2.srt"), keptExisting: first },
    { path: join(folder.path, "exports", "main 3.srt"), keptExisting: first },
  ])
})

test("a scene's name never leads out of the exports", async () => {
  const { handoff } = handoffCall(folder.path)
  // This is where "../x" would lead if the name were joined to the exports folder as it is.
  await writeFile(join(folder.path, "x.srt"), "mine")
  expect(await handoff("project", "../x", "srt")).toMatchObject({ path: join(folder.path, "exports", "-x.srt") })
  await expect(handoff("project", "main", "mp4" as never)).rejects.toThrow("mp4 is not a captions or timeline format.")
})
