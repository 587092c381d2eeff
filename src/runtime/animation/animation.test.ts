/*
 * Checks what an element looks and sounds like at one moment, from single tracks up to props,
 * presets and keyframes merged, and how its text is cut or scrambled. Small trees are built by
 * hand, sampled at chosen seconds and compared with worked numbers. Some tests change a node after
 * sampling it, which also covers when a track's sorted keys are made again.
 */
import { expect, test } from "vitest"
import type { Props } from "../scene/node"
import { append, mount, node } from "../scene/test-tree"
import { computed } from "./computed"
import { gainDb } from "./gain"
import { keyframed, sample } from "./keyframes"
import { graphemes, revealChars, revealWords, scrambleText } from "./reveal"

/**
 * Without an easing, the way to the next key is linear.
 */
const key = (time: unknown, value: unknown, easing?: string) => node("keyframe", { time, value, easing })
const animation = (type: string, props: Props = {}) => node("animation", { type, ...props })
/** A rect of 4 s. */
const at = (u: number) => ({ u, rate: 1, duration: 4 })

test("a track gives the value between its keys, in whatever order they are written", () => {
  const track = node("keyframeTrack", { property: "x" }, key(2, 20), key(0, 0), key("1", 10, "linear"))
  const values = (...times: number[]) => times.map((time) => sample(track, time))
  expect(values(-1, 0.5, 1.5, 9)).toEqual([0, 5, 15, 20])
  // Children stay in written order, so these are the keys at 2 s and 1 s. No world is mounted, so
  // each sample compares the keys with those sorted before, and a bare write to the props is
  // enough.
  const [last, , middle] = track.children
  last!.props.value = 40
  expect(values(1.5)).toEqual([25])
  middle!.props.time = 0.5
  expect(values(0.25)).toEqual([5])
  append(track, key(3, 0))
  expect(values(2.5)).toEqual([20])
  track.children.pop()
  // With the key at 3 s gone, 2.5 s lies past the last key, whose 40 holds.
  expect(values(2.5)).toEqual([40])
})

test("a mounted track hears of a change once the world does", () => {
  const track = node("keyframeTrack", { property: "x" }, key(0, 0), key(1, 10))
  const world = mount(node("stage", {}, track))
  expect(sample(track, 0.5)).toBe(5)
  // In a world the sorted keys are reused while its timing stays the same, so a write shows only
  // after an invalidate or a touch.
  track.children[1]!.props.value = 30
  world.invalidate()
  expect(sample(track, 0.5)).toBe(15)
  track.children[1]!.props.value = 50
  track.children[1]!.touch("value")
  expect(sample(track, 0.5)).toBe(25)
})

test("thousands of keys are read as a few are", () => {
  const keys = Array.from({ length: 3000 }, (_, i) => [i / 15, Math.sin(i) * 100] as const)
  const track = node("keyframeTrack", {}, ...keys.map(([time, value]) => key(time, value)))
  for (const time of [0, 0.01, 1.234, 50.5, 123.4567, 199.9]) {
    // A plain search finds the neighbours that the track's binary search has to agree on. The
    // times all lie before the last key, at 2999 / 15 s, so there is a next one.
    const next = keys.findIndex(([of]) => of > time)
    const [[from, a], [to, b]] = [keys[next - 1]!, keys[next]!]
    expect(sample(track, time)).toBeCloseTo(a + ((time - from) / (to - from)) * (b - a), 9)
  }
})

test("colours mix and other values hold until the next key", () => {
  const holder = node(
    "rect",
    { x: 1 },
    node("keyframeTrack", { property: "color" }, key(0, "#000000"), key(1, "#ff8000")),
    node("keyframeTrack", { property: "fill" }, key(0, "#ff000000"), key(1, "#ff0000")),
    node("keyframeTrack", { property: "font" }, key(0, ["a"]), key(1, ["b"])),
    node("keyframeTrack", { property: "y" }),
    node("keyframeTrack", {}, key(0, 1)),
  )
  // Halfway to 255 is 127.5, rounded to 128. Alpha mixes too, from 0 to 1. Lists can't be mixed,
  // so the first holds, and a track without keys or without a property adds nothing.
  expect(keyframed(holder, 0.5)).toEqual({
    x: 1,
    color: "rgb(128,64,0)",
    fill: "rgba(255,0,0,0.5)",
    font: ["a"],
  })
  expect(keyframed(holder, 1)).toMatchObject({ font: ["b"] })
  const still = node("rect", { x: 1 }, node("keyframeTrack", { property: "y" }))
  // With no value to apply, the same props object comes back rather than a copy.
  expect(keyframed(still, 0)).toBe(still.props)
})

// At 30 frames a second the default length of 1 s covers frames 0 to 29, so an entrance is
// complete at 29 / 30 s. An exit delayed by 1 s ends that much before the clip does, and its last
// state still holds at 3.5 s.
test.each<[string, Props, number, Props]>([
  ["slideLeft", {}, 0, { offsetX: 100, opacity: 0 }],
  ["slideLeft", {}, 29 / 30, { offsetX: 0, opacity: 1 }],
  ["slideLeft", {}, 2, { offsetX: 7, opacity: 0.5 }],
  ["slideUp", { phase: "out" }, 4 - 1 / 30, { offsetY: -100, opacity: 0 }],
  ["slideUp", { phase: "out", delay: 1 }, 3.5, { offsetY: -100, opacity: 0 }],
  ["grow", { delay: 2 }, 1, { scaleX: 0.5, scaleY: 0.5, opacity: 0.5 }],
  ["shrink", {}, 0, { scaleY: 1.5 }],
  ["spin", {}, 0, { rotation: -45, scaleX: 0 }],
  ["twist", {}, 0, { scaleX: 2, rotation: -10, offsetY: -30 }],
  ["blur", {}, 0, { blur: 24 }],
  ["fade", {}, 2, { opacity: 0.5 }],
  ["fade", { hidden: true }, 0, { opacity: 0.5 }],
  ["constructor", {}, 0, { opacity: 0.5 }],
])("%s %j at %d s", (type, props, time, expected) => {
  const rect = node("rect", { opacity: 0.5, offsetX: 7 }, animation(type, props))
  const made = computed(rect, time, at(time)).props
  for (const [name, value] of Object.entries(expected)) expect(made[name]).toBeCloseTo(value as number, 9)
})

test("keyframes win over presets, and presets over props; one scale drives both axes", () => {
  const rotation = node("keyframeTrack", { property: "rotation" }, key(0, 30))
  const rect = node("rect", { scale: 2 }, animation("grow"), animation("shrink"), rotation)
  // Presets replace a scale and don't multiply it: the later shrink puts 1.5 over the 0.5 of grow
  // and the written 2.
  expect(computed(rect, 0, at(0)).props).toEqual({ scaleX: 1.5, scaleY: 1.5, rotation: 30 })
  expect(computed(rect, 3, at(3)).props).toEqual({ scaleX: 2, scaleY: 2, rotation: 30 })
  const tracks = ["scale", "scaleY"].map((property, i) => node("keyframeTrack", { property }, key(0, i + 3)))
  // A track for scale ties the axes together, so the 4 for scaleY gives way to 3.
  expect(computed(node("rect", {}, ...tracks), 0, at(0)).props).toEqual({ scaleX: 3, scaleY: 3 })
})

test("sound fades", () => {
  const clip = node("audio", {}, animation("gain", { duration: 2 }), animation("gain", { phase: "out" }))
  expect([0, 2, 4].map((time) => gainDb(clip, at(time)))).toEqual([-Infinity, 0, -Infinity])
  expect(computed(clip, 0, at(0)).volumeDb).toBe(-Infinity)
  for (const fade of clip.children) fade.props.delay = 0.5
  // The entrance now runs from 0.5 to 2.5 s and the exit from 4 - 0.5 - 1 = 2.5 to 3.5 s, so full
  // level is met only where they touch.
  expect([0.5, 2.5, 2.6, 3.5].map((time) => gainDb(clip, at(time)))).toEqual([
    -Infinity,
    0,
    expect.any(Number),
    -Infinity,
  ])
  for (const fade of clip.children) fade.props.hidden = true
  expect(gainDb(clip, at(0))).toBe(0)
})

test("texts appear by word and by what a reader takes for a character", () => {
  const text = node("text", {}, animation("fade"), animation("appearWord"))
  expect(computed(text, 0, at(0.5)).reveal?.("one two")).toBe("one")
  expect([revealWords("one two  three", 0.67), revealWords("one two three", 0.34)]).toEqual(["one two", "one"])
  expect([0.3, 0.6, 1].map((share) => revealWords("今日は日本です。", share))).toEqual([
    "今日",
    "今日は",
    "今日は日本です。",
  ])
  // Shares count whole characters, rounded down: 0.8 of 4 is 3, which leaves out the emoji with
  // its skin tone, and 0.99 of 4 keeps the accented letter back whole.
  expect([revealChars("hello", 0.5), revealChars("Hi 👋🏽", 0.8), revealChars("cafe\u0301", 0.99)]).toEqual([
    "he",
    "Hi ",
    "caf",
  ])
})

test("scrambled texts keep their length and spaces and settle", () => {
  const scrambled = scrambleText("Hello world", 0)
  expect(scrambled).toMatch(/^[\w!%#]{5} [\w!%#]{5}$/)
  expect(scrambled).not.toBe("Hello world")
  // The same text and share give the same scramble, so a frame drawn twice looks the same.
  expect(scrambleText("Hello world", 0)).toBe(scrambled)
  expect(scrambleText("Hello world", 0.5)).toMatch(/^Hel/)
  expect(scrambleText("Hello world", 0.99)).toBe("Hello world")
  const text = "Hi 👋🏽 cafe\u0301"
  for (let step = 0; step < 30; step++) {
    const shown = graphemes(scrambleText(text, step / 30))
    expect(shown).toHaveLength(9)
    expect(shown.every((character, i) => character === graphemes(text)[i] || /^[\w!%#]$/.test(character))).toBe(true)
  }
})
