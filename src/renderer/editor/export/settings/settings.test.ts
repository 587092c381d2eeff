/*
 * Checks the export settings as plain data, with no interface mounted. A table runs settings and
 * scene facts through the summary. The other tests change settings with patched, look for the
 * preset that matches the result, and compare the offered choices and the frame rate advice with
 * fixed values.
 */
import { expect, test } from "vitest"
import { BUILTIN_PRESETS } from "../../../../shared/export/presets"
import { type ExportConfig, normalizeExport } from "../../../../shared/export/settings"
import { matchPreset, patched } from "./changes"
import { formatsFor, frameRateOptions, rateAdvice, resolutionOptions, resolutionValue, videoCodecsFor } from "./choices"
import { type SceneFacts, summary } from "./summary"

/**
 * The base for each row of the table, which overrides just the facts it is about.
 */
const scene: SceneFacts = { width: 1920, height: 1080, fps: 30, duration: 10, workArea: false, hasAudio: true }
const offline = [{ src: "a.mp4", name: "a.mp4", clips: ["a"], reason: "" }]

// Sizes follow from the bitrates. In the work area row, 12 Mbps of video and 320 kbps of sound
// over 75 s make 115.5 million bytes, shown as 116 MB; it says "About" because a constant rate is
// held.
test.each<[name: string, settings: ExportConfig | null, facts: Partial<SceneFacts>, expected: object]>([
  [
    "defaults",
    null,
    {},
    {
      video: "1920x1080 · 30 fps · H.264 · 12 Mbps VBR",
      audio: "48000 Hz · Stereo · AAC · 320 kbps · -14 LUFS, peaks under -1 dBTP",
      range: "Entire scene · 0:10",
      bytes: 15_400_000,
      size: "Up to about 15 MB",
      empty: null,
    },
  ],
  [
    "a held bitrate in a work area",
    { video: { rateControl: "cbr" }, audio: { loudness: null } },
    { workArea: true, duration: 75 },
    { range: "Work area · 1:15", size: "About 116 MB", audio: "48000 Hz · Stereo · AAC · 320 kbps" },
  ],
  [
    "a quality level",
    { video: { rateControl: "quality", quality: "best" } },
    {},
    { video: "1920x1080 · 30 fps · H.264 · Best quality", size: "Depends on the footage" },
  ],
  [
    "a master",
    { format: "mov", video: { codec: "prores" } },
    { fps: 29.97 },
    {
      video: "1920x1080 · 29.97 fps · ProRes · ProRes 422 HQ",
      audio: "48000 Hz · Stereo · PCM (uncompressed) · 24-bit",
      size: "Up to about 278 MB",
    },
  ],
  [
    "sound alone of a silent scene",
    { format: "ogg" },
    { hasAudio: false },
    { video: "None", empty: expect.stringContaining("has no sound") },
  ],
  ["a scene without clips", null, { duration: 0 }, { empty: expect.stringContaining("no length yet") }],
  ["missing sound", {}, { hasAudio: false, offline }, { audio: "None: 1 clip is offline: a.mp4" }],
  [
    "nothing at all",
    { video: { enabled: false }, audio: { enabled: false } },
    {},
    { audio: "None", empty: expect.stringMatching(/^Turn on/) },
  ],
])("the summary of %s", (_name, settings, facts, expected) => {
  // Compares just the members a row names, so a row can leave out what it doesn't test.
  expect(summary(settings, { ...scene, ...facts })).toMatchObject(expected)
})

test("another container starts from its own codecs, and a file has one size", () => {
  // Both codecs are ones that WebM doesn't take, while the resolution and the audio bitrate fit
  // any container.
  const mp4: ExportConfig = {
    format: "mp4",
    video: { codec: "hevc", resolution: 720 },
    audio: { codec: "aac", bitrate: 192_000 },
  }
  // patched removes the two codecs and normalizeExport then fills in WebM's own. The other choices
  // must survive the change.
  expect(normalizeExport(patched(mp4, { format: "webm" }))).toMatchObject({
    video: { codec: "vp9", resolution: 720 },
    audio: { codec: "opus", bitrate: 192_000 },
  })
  // A fixed width and height push out the resolution of 720.
  const sized = patched(mp4, { video: { width: 1080, height: 1920 } })
  expect(sized.video).toEqual({ codec: "hevc", width: 1080, height: 1920 })
  // The key counts even though its value is undefined: it clears the fixed size, and then drops
  // out itself, which leaves the codec alone.
  expect(patched(sized, { video: { resolution: undefined } }).video).toEqual({ codec: "hevc" })
  // Leaving a sound format must forget that video was off, or the QuickTime file would have no
  // picture.
  expect(patched({ format: "mp3", video: { enabled: false } }, { format: "mov" }).video).toEqual({})
})

test("a preset is found again after a change that was taken back", () => {
  for (const preset of BUILTIN_PRESETS) {
    // The trip through JSON drops undefined members, so a preset has to be found from what a
    // stored copy would still hold.
    const stored = JSON.parse(JSON.stringify(normalizeExport(preset.settings)))
    expect(matchPreset(stored, BUILTIN_PRESETS)).toBe(preset)
    // One different sample rate is enough to match no preset, and setting it back to 48000 has to
    // find the same preset object again.
    const changed = patched(stored, { audio: { sampleRate: 44_100 } })
    expect(matchPreset(changed, BUILTIN_PRESETS)).toBeUndefined()
    expect(matchPreset(patched(changed, { audio: { sampleRate: 48_000 } }), BUILTIN_PRESETS)).toBe(preset)
  }
})

test("what is offered follows the scene, the machine and what was chosen before", () => {
  const values = (list: readonly { value: string }[]) => list.map(({ value }) => value).join(" ")
  // 720 is absent because it is the scene's own shorter side; the next line chooses it outright
  // and gets it back.
  expect(values(resolutionOptions(1280, 720))).toBe("scene 1080 1440 2160 1080x1920 1080x1350 1080x1080 custom")
  expect(values(resolutionOptions(1280, 720, { resolution: 720 }))).toContain("scene 720 1080")
  // The first size is one of the listed shapes. The second is not, so it falls to "custom".
  expect([resolutionValue(1920, 1080, { width: 1080, height: 1350 }), resolutionValue(1920, 1080, { width: 500, height: 500 })]).toEqual(["1080x1350", "custom"]) // biome-ignore format: short
  expect(values(frameRateOptions(30, 48))).toBe("scene 23.976 24 25 29.97 30 48 50 59.94 60")
  // Both capabilities are plainly false here, unlike null, which hides nothing.
  const without = { prores: false, mp3: false }
  expect([formatsFor(null), formatsFor(without)].map((formats) => formats.includes("mp3"))).toEqual([true, false])
  expect(videoCodecsFor("mov", without)).toEqual(["avc", "hevc"])
})

// The exact fraction counts as 29.97 and gives no advice. The rate of 30 is close enough for an
// interval, and 24 is too far off for one.
test.each([
  [30000 / 1001, undefined],
  [30, "repeats a frame about every 33 s"],
  [24, "a 24 fps file drops frames"],
])("a file of %s fps from footage of 29.97", (fps, advice) => {
  const given = rateAdvice(fps, { fps: 29.97, src: "/clips/raw.mp4" })
  if (advice) expect(given).toMatchObject({ fps: 29.97, text: expect.stringContaining(advice) })
  else expect(given).toBeNull()
})
