import { fileURLToPath } from "node:url"
import { expect, test } from "vitest"
import { toFcpxml } from "./fcpxml"
import { laneClips } from "./lanes"
import type { FactsByPath, SourceFacts } from "./source"
import { CUT, clipOf, FACTS, planOf, readFcpxml, readXmeml } from "./test-timeline"
import { timelineWarnings } from "./warnings"
import { toXmeml } from "./xmeml"

const NTSC = 30000 / 1001
const factsOf = (path: string, facts: SourceFacts): FactsByPath => new Map([[path, facts]])

test("clips that touch share a lane, clips that overlap are stacked", () => {
  const { pictures, sounds } = laneClips(CUT)
  const frames = (lanes: typeof pictures) => lanes.map((lane) => lane.map(({ f0, f1, src0 }) => [f0, f1, src0]))
  expect(frames(pictures)).toEqual([
    [
      [0, 39, 0],
      [39, 79, 47],
      [79, 138, 139],
    ],
    [[45, 75, 300]],
  ])
  expect(frames(sounds)).toEqual([[[0, 138, 0]]])
  const muted = clipOf("/a.mp3", 0, 1, { kind: "audio", hasAudio: false })
  const short = clipOf("/a.mp4", 0, 0.01)
  expect(laneClips(planOf([muted, short]))).toMatchObject({ pictures: [], sounds: [] })
})

test("a cut as FCPXML", () => {
  const text = toFcpxml(CUT, FACTS)
  readFcpxml(text)
  for (const part of [
    `<format id="r1" name="Pelmor 1920x1080" frameDuration="1001/30000s" width="1920" height="1080" colorSpace="1-1-1 (Rec. 709)"/>`,
    `src="file:///media/raw.mp4"`,
    `<asset-clip ref="r2" name="raw" offset="39039/30000s" duration="40040/30000s" start="47047/30000s">`,
    `lane="1" name="drone" offset="53053/30000s" duration="30030/30000s" start="250/25s"/>`,
    `lane="-1" name="bed" offset="0s" duration="138138/30000s" start="0s">\n                <adjust-volume amount="-16dB"/>`,
    `<gap name="Gap" offset="138138/30000s" duration="30030/30000s"/>\n          </spine>`,
    `<sequence format="r1" duration="168168/30000s"`,
  ]) {
    expect(text).toContain(part)
  }
})

test("a cut as xmeml", () => {
  const text = toXmeml(CUT, FACTS)
  const find = readXmeml(text)
  expect(text.match(/<file id="file-1"\/>/g)).toHaveLength(8)
  expect(text.match(/file:\/\/localhost\/media\/raw.mp4/g)).toHaveLength(1)
  expect(text).toContain("<value>0.15849</value>")
  expect(find("//video/track")).toHaveLength(2)
  expect(find("//audio/track").map((track) => track.currentExplodedTrackIndex)).toEqual(["0", "1", "0", "1"])

  const linked = ["//video/track[1]", "//audio/track[1]", "//audio/track[2]"].map((track) =>
    find(`${track}/clipitem[1]/link`).map((link) => link.text),
  )
  expect(linked[0]).toEqual(["clipitem-1video11", "clipitem-5audio111", "clipitem-8audio211"])
  expect(linked[1]).toEqual(linked[0])
  expect(linked[2]).toEqual(linked[0])
})

test("mono sound takes one track and needs no links", () => {
  const plan = planOf([clipOf("/voice.wav", 0, 2, { kind: "audio" })])
  const find = readXmeml(toXmeml(plan, factsOf("/voice.wav", { channels: 1 })))
  expect(find("//audio/track")).toEqual([{ text: expect.any(String) }])
  expect(find("//sourcetrack")).toHaveLength(1)
  expect(find("//link")).toEqual([])
})

test("a file of another rate is read on its own clock, and placed on the scene's", () => {
  const plan = planOf([clipOf("/pal.mp4", 0, 2, { sourceIn: 4 }), clipOf("/pal.mp4", 0.5, 1)])
  const facts = factsOf("/pal.mp4", { duration: 60, fps: 25, channels: 2 })
  const clips = readFcpxml(toFcpxml(plan, facts))("//asset-clip")
  expect(clips[0]).toMatchObject({ name: "pal", offset: "0s", duration: "60060/30000s", start: "100/25s" })
  expect(clips[1]).toMatchObject({ lane: "1", offset: "135015/30000s" })

  const xmeml = toXmeml(plan, facts)
  expect(xmeml).toContain("<rate><timebase>25</timebase><ntsc>FALSE</ntsc></rate><duration>1500</duration>")
  const numbers = readXmeml(xmeml)("//clipitem[1]/*[self::start or self::end or self::in or self::out]")
  expect(numbers.slice(0, 4).map(({ text }) => text)).toEqual(["0", "60", "120", "180"])
})

test("a file's own timecode counts", () => {
  const plan = planOf([clipOf("/a.mov", 0, 1)])
  const label = { timecode: 107892 / NTSC, timecodeLabel: "01:00:00;00", dropFrame: true }
  const facts = factsOf("/a.mov", { duration: 9, fps: 29.97, ...label })
  const find = readFcpxml(toFcpxml(plan, facts))
  expect([...find("//asset"), ...find("//asset-clip")].map(({ start }) => start)).toEqual([
    "107999892/30000s",
    "107999892/30000s",
  ])
  expect(toXmeml(plan, facts)).toContain(
    "<string>01:00:00;00</string><frame>107892</frame><displayformat>DF</displayformat></timecode>",
  )
})

test("times stay whole where clocks have little in common", () => {
  const plan = planOf([clipOf("/a.mov", 0, 2), clipOf("/b.mov", 1, 2)], { fps: 239.76 })
  const first = 4_803_845
  const facts = factsOf("/a.mov", { duration: 9, fps: 59.94, timecode: (first * 1001) / 60_000 })
  const [, over] = readFcpxml(toFcpxml(plan, facts))("//asset-clip")
  // A frame of the file is 1001 / 60000 s, one of the scene 1000 / 239760 s.
  expect(over!.offset).toBe(`${first * 1001 * 999 + 240 * 1000 * 250}/59940000s`)
})

test("stills have no length of their own", () => {
  const plan = planOf([clipOf("/logo.png", 0, 2, { kind: "image" })], { duration: 2 })
  const facts = factsOf("/logo.png", { width: 800, height: 600 })
  const text = toFcpxml(plan, facts)
  readFcpxml(text)
  expect(text).toContain(
    `<format id="r3" name="FFVideoFormatRateUndefined" width="800" height="600" colorSpace="1-1-1 (Rec. 709)"/>`,
  )
  expect(text).toContain(`<asset id="r2" name="logo" start="0s" duration="0s" hasVideo="1" format="r3">`)
  expect(text).toContain(`<video ref="r2" name="logo" offset="0s" duration="60060/30000s"/>`)
  expect(readXmeml(toXmeml(plan, facts))("//file/duration | //out").map((node) => node.text)).toEqual(["60", "0"])
})

test("sound without pictures hangs on one gap", () => {
  const plan = planOf([clipOf("/a.wav", 1, 2, { kind: "audio" }), clipOf("/b.wav", 3, 4, { kind: "audio" })])
  const find = readFcpxml(toFcpxml(plan, new Map()))
  expect(find("//spine/*").map(({ duration }) => duration)).toEqual(["168168/30000s"])
  expect(find("//gap/asset-clip").map(({ lane, offset }) => [lane, offset])).toEqual([
    ["-1", "30030/30000s"],
    ["-1", "90090/30000s"],
  ])
  expect(readXmeml(toXmeml(plan, new Map()))("//video/track")).toHaveLength(1)
})

test("a file keeps the picture that its first clip does without", () => {
  const sound = clipOf("/talk.mp4", 0, 3, { kind: "audio" })
  const muted = clipOf("/talk.mp4", 1, 3, { hasAudio: false })
  const facts = factsOf("/talk.mp4", { duration: 9, width: 640, height: 360, fps: 25, channels: 2 })
  const asset = (clips: (typeof sound)[]) => readFcpxml(toFcpxml(planOf(clips), facts))("//asset")
  const uses = readFcpxml(toFcpxml(planOf([sound, muted]), facts))("//asset-clip")
  expect(uses.map(({ srcEnable }) => srcEnable)).toEqual(["audio", undefined])
  expect(asset([sound, muted])).toMatchObject([{ hasVideo: "1", hasAudio: "1", format: "r3" }])
  expect(asset([muted, clipOf("/talk.mp4", 3, 4)])).toMatchObject([{ hasVideo: "1", hasAudio: "1" }])
})

test("muted and silent clips are silent there, too", () => {
  const muted = clipOf("/a.mp4", 0, 1, { hasAudio: false })
  const silent = clipOf("/a.mp4", 1, 2, { volumeDb: Number.NEGATIVE_INFINITY })
  const plan = planOf([muted, silent])
  const facts = factsOf("/a.mp4", { channels: 2 })
  expect(readFcpxml(toFcpxml(plan, facts))("//adjust-volume").map(({ amount }) => amount)).toEqual(["-96dB", "-96dB"])
  expect(readXmeml(toXmeml(plan, facts))("//value").map(({ text }) => text)).toEqual(["0", "0"])
})

test.each([23.976, 25, 29.97, 59.94])("frame times add up at %d frames a second", (fps) => {
  // 120 cuts of uneven lengths over 20 minutes, on footage of three rates, with others over their edges.
  const rates = [23.976, 25, 59.94]
  const cuts = Array.from({ length: 121 }, (_, i) => i * 10 + ((i * 7919) % 100) / 33)
  const main = cuts.slice(1).map((end, i) => clipOf(`/${i % 3}.mov`, cuts[i]!, end, { sourceIn: (i * 0.7913) % 5 }))
  const over = cuts.slice(1, -1).map((cut, i) => clipOf(`/${i % 3}.mov`, cut - 0.81, cut + 0.53))
  const facts: FactsByPath = new Map(rates.map((rate, i) => [`/${i}.mov`, { fps: rate, duration: 60 }]))
  const plan = planOf([...main, ...over], { fps, duration: cuts.at(-1)! + 1 })

  const find = readFcpxml(toFcpxml(plan, facts))
  const [oneFrame] = find("//format[@id='r1']").map((format) => seconds(format.frameDuration!))
  const frames = (a: Fraction, b: Fraction = [0, 1]) => {
    const [num, den] = [a[0] * b[1] - b[0] * a[1], a[1] * b[1]]
    return (num * oneFrame![1]) / (den * oneFrame![0])
  }
  const starts = new Set<number>()
  let end = 0
  for (const [i, item] of find("//spine/*").entries()) {
    expect(frames(seconds(item.offset!))).toBe(end)
    for (const child of find(`//spine/*[${i + 1}]/asset-clip`)) {
      starts.add(end + frames(seconds(child.offset!), seconds(item.start ?? "0s")))
    }
    if (item.name !== "Gap") starts.add(end)
    end += frames(seconds(item.duration!))
  }
  expect(end).toBe(frames(seconds(find("//sequence")[0]!.duration!)))

  const inOrder = [...starts].sort((a, b) => a - b)
  const placed = readXmeml(toXmeml(plan, facts))("//video/track/clipitem/start").map(({ text }) => Number(text))
  expect(inOrder).toEqual(placed.sort((a, b) => a - b))
  const meant = plan.clips.map(({ at }) => at).sort((a, b) => a - b)
  const exact = oneFrame![0] / oneFrame![1]
  for (const [i, at] of meant.entries())
    expect(Math.abs(inOrder[i]! * exact - at)).toBeLessThanOrEqual(exact / 2 + 1e-9)
})

type Fraction = [num: number, den: number]

function seconds(time: string): Fraction {
  const [num, den = "1"] = time.slice(0, -1).split("/")
  return [Number(num), Number(den)]
}

test.each([
  ["markup", `a & b <c> "d" 'e' ]]> &amp;`, `a & b <c> "d" 'e' ]]> &amp;`],
  ["control characters", "bell\u0007 escape\u001b null\u0000", "bell� escape� null�"],
  ["half a character", "half \ud83d, whole 🎬, none \uffff", "half �, whole 🎬, none �"],
])("%s in names and paths", (_name, odd, shown) => {
  const path = `/media/${odd} #1?%41\\.mp4`
  const plan = planOf([clipOf(path, 0, 2)], { name: odd })
  const facts = factsOf(path, { timecode: 0, timecodeLabel: odd })
  const fcpxml = readFcpxml(toFcpxml(plan, facts))
  const xmeml = readXmeml(toXmeml(plan, facts))
  expect(fcpxml("//project")).toMatchObject([{ name: shown }])
  expect(fcpxml("//asset-clip")).toMatchObject([{ name: `${shown} #1?%41\\` }])
  expect(xmeml("//sequence/name")).toEqual([{ text: shown }])
  const [src, url] = [fcpxml("//media-rep")[0]!.src!, xmeml("//pathurl")[0]!.text!]
  expect([src, url].map((link) => fileURLToPath(link))).toEqual([path.toWellFormed(), path.toWellFormed()])
})

test("Windows paths become links", () => {
  const plan = planOf([clipOf("C:\\Media\\raw (1).mp4", 0, 2)])
  expect(readFcpxml(toFcpxml(plan, new Map()))("//media-rep")[0]!.src).toBe("file:///C:/Media/raw%20(1).mp4")
  expect(readXmeml(toXmeml(plan, new Map()))("//pathurl")[0]!.text).toBe("file://localhost/C:/Media/raw%20(1).mp4")
})

test("what stays behind is said", () => {
  expect(timelineWarnings(CUT)).toEqual([])
  const clips = [clipOf("/a.mp4", 0, 1, { styled: true }), clipOf("/a.mp4", 1, 2, { rate: 2, hasMovingLevel: true })]
  const warnings = timelineWarnings(planOf(clips, {}, { captions: 1, left: { text: 2, shapes: 1, surface: 0 } }))
  expect(warnings).toEqual([
    expect.stringContaining("2 text, 1 shapes stay in Pelmor. Export the scene as video for the finished look."),
    expect.stringMatching(/^Captions are not part of the timeline/),
    expect.stringMatching(/^1 clip\(s\) are moved/),
    expect.stringMatching(/^1 clip\(s\) play at another speed/),
    expect.stringMatching(/^1 clip\(s\) change their volume while they play/),
  ])
})
