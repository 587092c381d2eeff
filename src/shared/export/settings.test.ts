/*
 * Checks how settings are filled and what follows from them: the size of the picture, the rates of
 * both streams and the place of the scene in a picture of another shape. Most checks first send
 * the settings through `normalizeExport`, as the rate functions expect filled ones.
 */
import { expect, test } from "vitest"
import { audioBitrate, videoBitrate } from "./bitrate"
import { outputSize, placement } from "./picture"
import { BUILTIN_PRESETS } from "./presets"
import { type ExportConfig, normalizeExport } from "./settings"

test.each<[name: string, given: unknown, filled: object]>([
  [
    "nothing",
    null,
    {
      format: "mp4",
      video: { codec: "avc", rateControl: "vbr" },
      audio: { codec: "aac", loudness: -14, truePeak: -1 },
    },
  ],
  [
    "a master",
    { format: "mov", video: { codec: "prores", rateControl: "cbr" } },
    {
      format: "mov",
      video: { codec: "prores", profile: "422hq" },
      audio: { codec: "pcm", bitDepth: 24, loudness: null },
    },
  ],
  [
    "sound alone",
    { format: "wav", video: { enabled: true, rateControl: "quality" }, audio: { codec: "aac", bitDepth: 16 } },
    { format: "wav", video: { enabled: false }, audio: { codec: "pcm", bitDepth: 16, loudness: null } },
  ],
  [
    "codecs of another container",
    { format: "webm", video: { codec: "prores", rateControl: "cbr", fps: 25 }, audio: { codec: "aac", bitrate: 1 } },
    {
      format: "webm",
      video: { codec: "vp9", rateControl: "vbr", fps: 25 },
      audio: { codec: "opus", bitrate: 1, loudness: -14, truePeak: -1 },
    },
  ],
  [
    "values that make no sense",
    { format: "avi", video: { rateControl: "quality", quality: 11 }, audio: { loudness: -99, truePeak: 3 } },
    {
      format: "mp4",
      video: { codec: "avc", rateControl: "quality", quality: "high" },
      audio: { codec: "aac", loudness: -30, truePeak: 0 },
    },
  ],
])("settings of %s are filled", (_name, given, filled) => {
  // The cast lets rows hold values that the types forbid. `toEqual` fails on leftovers too, so the
  // `cbr` of the ProRes master has to be gone, not just ignored.
  expect(normalizeExport(given as ExportConfig)).toEqual(filled)
})

test("a filled preset stays what it is", () => {
  for (const { settings } of BUILTIN_PRESETS) {
    const filled = normalizeExport(settings)
    expect(filled).toMatchObject(settings)
    // Filling twice must change nothing: a loudness of null stays null, since only an absent one
    // gets the default of -14.
    expect(normalizeExport(filled)).toEqual(filled)
  }
})

test.each([
  [{}, 1920, 1080, 12_000_000],
  [{ resolution: 720 }, 1280, 720, 7_000_000],
  [{ width: 1080, height: 1920 }, 1080, 1920, 12_000_000],
  [{ width: 1081, height: 1919 }, 1082, 1920, 10_000_000],
  [{ width: 4, height: 1920 }, 1920, 1080, 12_000_000],
  [{ resolution: 999, bitrate: 5 }, 1776, 1000, 5],
])("a full HD scene under %j", (video, width, height, bitrate) => {
  expect(outputSize(1920, 1080, video)).toEqual({ width, height })
  // The rate is asked for with the scene's size, so the 7,000,000 of the 720 row can only come
  // from the settings.
  expect(videoBitrate(normalizeExport({ video }), 1920, 1080)).toBe(bitrate)
})

test("a scene stands whole in the middle of a picture of another shape", () => {
  // 1080 / 1920 is 0.5625, which makes the scene 607.5 high and leaves (1920 - 607.5) / 2 = 656.25
  // above it.
  expect(placement(1920, 1080, 1080, 1920)).toEqual({ scale: 0.5625, x: 0, y: 656.25 })
  // No dark line where a side was made even.
  const { scale, x, y } = placement(1920, 1080, 854, 480)
  // At 854 / 1920 the scene is 480.375 high, so it juts out by about 0.19 at the top and at the
  // bottom.
  expect([scale, x, y]).toEqual([854 / 1920, 0, expect.closeTo(-0.19, 2)])
  // 48,000 samples × 24 bits × 2; the filled settings state the 24 bits, but no sample rate.
  expect(audioBitrate(normalizeExport({ format: "wav" }))).toBe(2_304_000)
})
