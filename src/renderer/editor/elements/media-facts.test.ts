/*
 * Checks the texts that people read of a media file: lengths, sizes, codec names and the facts
 * drawn from a probe.
 */
import { expect, test } from "vitest"
import { codecName, formatBytes, mediaFacts, shortDuration } from "./media-facts"

// 264.9 seconds are cut to 264, which is 4 minutes and 24 seconds. 1536 bytes are one and a half
// times 1024.
test.each([
  [shortDuration(264.9), "4:24"],
  [shortDuration(3864), "1:04:24"],
  [shortDuration(undefined), ""],
  [formatBytes(512), "512 bytes"],
  [formatBytes(1536), "1.5 KB"],
  [formatBytes(3 * 2 ** 20), "3.0 MB"],
  [codecName("pcm_s16le"), "PCM"],
  [codecName("dnxhd"), "DNXHD"],
])("%s reads %s", (text, expected) => expect(text).toBe(expected))

test("a file's facts are those of its first picture and sound, and a still has no rate", () => {
  const track = { id: 0, codec: "h264", language: null, firstTimestamp: 0, duration: null }
  const probe = {
    ...{ name: "a.mp4", path: "/a.mp4", type: "video", size: 9, format: "mp4", bitrate: 2_500_000 },
    tracks: [
      { ...track, type: "video", width: 1920, height: 1080, fps: 29.97003 },
      { ...track, type: "audio", codec: "aac", sampleRate: 48000, channels: 2 },
    ],
  } as Parameters<typeof mediaFacts>[0]
  // With a single sound track, `audio` doesn't say which track is heard.
  const facts = { frameRate: "29.97 fps", size: "1920 x 1080", audio: "48000 Hz - 2 ch", bitrate: "2.50 Mbit/s" }
  expect(mediaFacts(probe)).toMatchObject(facts)
  expect(mediaFacts(probe, true).frameRate).toBe("")
  // The set holds just one empty text, which proves that every fact is empty without a probe.
  expect(new Set(Object.values(mediaFacts(undefined)))).toEqual(new Set([""]))
})
