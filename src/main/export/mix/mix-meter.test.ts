/*
 * Gives MixMeter synthetic tones with one fault each and checks which issues it reports and where.
 * The loudness is handed in rather than measured, so a row can call the same tone loud, quiet or
 * healthy. Two smaller tests cover what feeds the meter in a real mix: the list of audible clip
 * edges and the loudness read from ffmpeg's text.
 */
import { expect, test } from "vitest"
import { clipOf } from "../test-worker"
import { audibleEdges, type ClipEdge } from "./clip-edges"
import { parseLoudness } from "./levels"
import { MixMeter } from "./mix-meter"

/** Seconds of a 220 Hz tone at each level in turn, on both channels. */
function tone(parts: [seconds: number, level: number][], offset = 0): Float32Array {
  // Seconds times 48,000 has to be a whole number, since Array throws on a fractional length.
  const levels = parts.flatMap(([seconds, level]) => Array<number>(seconds * 48_000).fill(level))
  return Float32Array.from({ length: levels.length * 2 }, (_, i) => {
    const frame = i >> 1
    return offset + levels[frame]! * Math.sin((2 * Math.PI * 220 * frame) / 48_000)
  })
}

const end = (time: number): ClipEdge => ({ time, kind: "end" })

// The healthy row's edges lie at the very start and end of the mix, where the meter ignores them.
// The chopped row names the same edge twice and still gets one range, because ranges are keyed by
// their start.
test.each<[name: string, sound: Float32Array, lufs: number | null, edges: ClipEdge[], found: object[]]>([
  ["healthy", tone([[1, 0.5]]), -14, [end(0), end(1)], []],
  [
    "over full scale",
    tone([
      [1, 0.5],
      [0.5, 1.5],
      [1, 0.5],
    ]),
    -14,
    [],
    [{ code: "audio-clipping", ranges: [[1, 1.5]] }],
  ],
  ["silent", new Float32Array(96_000), null, [end(0.5)], [{ code: "audio-silent" }]],
  ["loud", tone([[1, 0.5]]), -6, [], [{ code: "audio-loud" }]],
  ["quiet", tone([[1, 0.5]]), -30, [], [{ code: "audio-quiet" }]],
  ["off centre", tone([[1, 0.3]], 0.01), null, [], [{ code: "audio-dc" }]],
  [
    "chopped off",
    tone([
      [1, 0.5],
      [1, 0],
    ]),
    null,
    [end(1), end(1)],
    [{ code: "audio-abrupt-edge", ranges: [[0.95, 1.05]] }],
  ],
])("a mix that is %s", (_name, sound, lufs, edges, found) => {
  const whole = new MixMeter(edges)
  whole.push(sound)
  expect(whole.issues(lufs)).toMatchObject(found)
  expect(whole.issues(lufs)).toHaveLength(found.length)

  const inPieces = new MixMeter(edges)
  // 2002 samples are 1001 frames, which keeps left and right paired but fits neither the
  // 4800-frame blocks nor the edge windows, so both get split between pieces.
  for (let at = 0; at < sound.length; at += 2002) inPieces.push(sound.subarray(at, at + 2002))
  expect(inPieces.issues(lufs)).toEqual(whole.issues(lufs))
})

test("only cuts that no fade softens can be heard", () => {
  const clips = [
    clipOf("a.mp4", { duration: 2, sourceStart: 10 }),
    clipOf("a.mp4", { at: 2, sourceStart: 12 }),
    clipOf("a.mp4", { at: 3, sourceStart: 20, fades: [{ start: 0, seconds: 0.1, levels: [0, 1] }] }),
    clipOf("a.mp4", { at: 4, sourceStart: 21, rate: 2 }),
    clipOf("hit.wav", { at: 6 }),
  ]
  // No edge is expected at 2, where the second clip carries on at source second 12 just as the
  // first one stops there. At 3 only an end is left, as the next clip fades in.
  const edges = audibleEdges(clips).map(({ time, kind }) => `${kind} ${time}`)
  expect(edges).toEqual(["start 0", "end 3", "end 4", "start 4", "end 5", "end 7"])
})

test("the last loudness that ffmpeg names is that of the whole sound", () => {
  expect(parseLoudness("    I:         -70.0 LUFS\n    I:         -16.3 LUFS\n    Threshold: -26.8 LUFS")).toBe(-16.3)
  expect(parseLoudness("nothing here")).toBeNull()
})
