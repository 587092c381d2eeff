/*
 * Checks which frame rate a file leads to, which rate a whole scene then takes, and what is said
 * when the two differ. The scene helper mounts one scene on a stage, resolves its times against
 * the files table, and asks for rate and mismatch with the same spans, so that footage is weighed
 * by resolved seconds.
 */
import { expect, test } from "vitest"
import type { Props, SceneNode } from "../scene/node"
import { mount, node } from "../scene/test-tree"
import { footageFps, rateMismatch, sceneRate } from "./frame-rate"
import type { MediaInfo } from "./media-lookup"
import { resolveWorld } from "./resolve"

const NTSC = 30000 / 1001

// The average counts before the nominal rate, so 29.91 gives 29.97 though 30 is stated. Rates
// above 60 are halved: 240 goes over 120 to 60. A positive rate near no standard one, such as
// 12.5, falls back to 30.
test.each([
  [NTSC, undefined, 29.97],
  [29.91, 30, 29.97],
  [58.7, 60, 60],
  [58.7, 90000, 30],
  [24.6, 24, 24],
  [24.6, 1000, 30],
  [240, undefined, 60],
  [120000 / 1001, undefined, 59.94],
  [100, undefined, 50],
  [12.5, undefined, 30],
  [undefined, undefined, undefined],
  [0, 0, undefined],
])("a file of %d frames a second, nominally %d, is followed at %d", (average, nominal, followed) => {
  expect(footageFps(average, nominal)).toBe(followed)
})

const files = new Map<string, MediaInfo>([
  ["raw.mp4", { fps: NTSC, duration: 60 }],
  ["pal.mp4", { fps: 25, duration: 60 }],
  ["phone.mp4", { fps: 29.91, duration: 60 }],
  ["song.mp3", { duration: 60, hasVideo: false }],
])
const video = (src: string, end: number, props: Props = {}) => node("video", { src, end, ...props })

function scene(props: Props, ...children: SceneNode[]) {
  const made = node("scene", props, ...children)
  const media = { info: (src: string) => files.get(src) }
  const spans = resolveWorld(mount(node("stage", {}, made)).stage, media)
  return { rate: sceneRate(made, spans, media), mismatch: rateMismatch(made, spans, media), made }
}

test("a scene runs at the rate that fills most of it", () => {
  // The 29.97 footage fills 20 s against 3 s. The song is longest but has no video, so its 60 s
  // don't count.
  const mixed = scene({}, video("raw.mp4", 10), video("pal.mp4", 3), video("raw.mp4", 10), video("song.mp3", 60))
  expect(mixed).toMatchObject({
    rate: { fps: 29.97, from: "footage", footage: { fps: 29.97, src: "raw.mp4" } },
    mismatch: null,
  })
  const hidden = video("phone.mp4", 16, { hidden: true })
  expect(scene({}, video("raw.mp4", 4), video("pal.mp4", 10), hidden).rate).toMatchObject({ fps: 25 })
  // At four times the speed these 16 s fill 4 s of the scene, less than the 5 s beside them.
  const slow = node("group", { playbackRate: 4 }, video("raw.mp4", 16))
  expect(scene({}, slow, video("pal.mp4", 5)).rate).toMatchObject({ fps: 25 })
})

test("a scene without footage runs at its own rate or at 30", () => {
  expect(scene({}, node("rect")).rate).toEqual({ fps: 30, from: "default" })
  expect(scene({ fps: "24" }, node("rect")).rate).toEqual({ fps: 24, from: "scene" })
  expect(scene({ fps: 1000 }, node("rect")).rate).toEqual({ fps: 30, from: "default" })
  // Without spans and media the footage goes unseen, so the default holds.
  expect(sceneRate(scene({}, video("raw.mp4", 4)).made)).toEqual({ fps: 30, from: "default" })
})

test("a scene that states another rate than its footage is told what that costs", () => {
  const over = (fps: number) => scene({ fps }, video("raw.mp4", 4)).mismatch
  // Rates less than 0.001 apart are no mismatch.
  expect([over(29.97), over(NTSC)]).toEqual([null, null])
  expect(over(30)).toMatch(/^The scene runs at 30 fps but its footage \(raw.mp4\) is 29.97 fps, .* repeats frames/)
  expect(over(30)).toContain("Set fps={29.97}")
  expect(over(25)).toContain("drops frames")
})
