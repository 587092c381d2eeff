/*
 * Checks encoders from their arguments to the finished export. The first cases compare argument
 * lists as text and encode nothing, the next write real files and measure them, and the last
 * export with an ffmpeg that seems to have no encoders.
 */
import { stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import type { RateControl } from "../../../shared/export/settings"
import { testFolder } from "../../media/test-media"
import { TestWorker } from "../test-worker"
import { audioEncoderArgs } from "./audio-encoder"
import { libraryEncoder, type SystemCodec, systemEncoders } from "./system-encoders"

const folder = testFolder()

test.each<[NodeJS.Platform, SystemCodec, RateControl, string]>([
  ["darwin", "hevc", "vbr", "hevc_videotoolbox -allow_sw 1 -pix_fmt yuv420p -g 60 -b:v 8000000 -tag:v hvc1"],
  [
    "win32",
    "avc",
    "quality",
    "h264_amf -quality quality -profile:v high -pix_fmt nv12 -g 60 -rc cqp -qp_i 23 -qp_p 23 -qp_b 23",
  ],
  [
    "linux",
    "avc",
    "cbr",
    "h264_qsv -preset medium -profile:v high -pix_fmt nv12 -g 60 -b:v 8000000 -maxrate 8000000 -bufsize 16000000",
  ],
])("the last resort on %s for %s at %s", (platform, codec, rate, told) => {
  // The platform is an argument, so each row runs on any system. The last entry is a system
  // encoder, as the library is added elsewhere.
  const { name, args } = systemEncoders(codec, platform).at(-1)!
  expect([name, ...args({ bitrate: 8e6, gop: 60, alpha: false, format: "mp4", rate })].join(" ")).toBe(told)
})

/** Movement and noise: as much as an encoder can be given to do. */
const WILD = "testsrc2=s=640x360:r=30,noise=alls=40:allf=t,format=yuv420p"
/**
 * No `rate` is passed, so the sizes below are those of the encoder's default rate control.
 */
const written = ({ name, args }: ReturnType<typeof libraryEncoder>) => [
  ...["-c:v", name],
  ...args({ bitrate: 2e6, gop: 60, alpha: false, format: "mp4" }),
]

test.each([
  ["a short film in H.264", "avc.mp4", WILD, () => written(libraryEncoder("avc")), 2e6],
  ["a short film in HEVC", "hevc.mp4", WILD, () => written(libraryEncoder("hevc")), 2e6],
  ["a tone in Opus", "tone.ogg", "aevalsrc=sin(880*t):s=48000", () => audioEncoderArgs("opus", 192_000, 48_000), 192e3],
])("%s has the size that its bitrate says", async (_what, name, source, encoder, bitrate) => {
  // The sources have no end of their own; `-t 4` after the input stops the output at four seconds.
  const path = await folder.make(name, "-f", "lavfi", "-i", source, ...(await encoder()), "-t", "4")
  const { size } = await stat(path)
  // At 2,000,000 bits a second, four seconds make 1,000,000 bytes, so a film passes between
  // 850,000 and 1,200,000, container included.
  expect((size * 8) / 4 / bitrate).toBeGreaterThan(0.85)
  expect((size * 8) / 4 / bitrate).toBeLessThan(1.2)
})

test.each([
  ["film.mp4", {}, /^This computer has no H.264 encoder Pelmor can use \(it tried .*h264_nvenc, h264_qsv\)/],
  ["film.mov", { video: { codec: "prores" } }, /^This build of ffmpeg has no ProRes encoder/],
  ["film.mp3", {}, /^This build of ffmpeg has no MP3 encoder/],
] as const)("a build of ffmpeg without libraries says so for %s", async (name, config, sentence) => {
  const bare = join(folder.path, "bare-ffmpeg")
  // The script answers a question for `-encoders` with an empty list and hands all other calls to
  // the real ffmpeg. System encoders are still tried, so the first row needs a machine where none
  // of them works.
  await writeFile(bare, `#!/bin/sh\ncase "$*" in *-encoders*) exit 0; esac\nexec ffmpeg "$@"\n`, { mode: 0o755 })
  vi.stubEnv("PELMOR_FFMPEG", bare)
  onTestFinished(() => void vi.unstubAllEnvs())
  await expect(new TestWorker().export(join(folder.path, name), {}, config).finished).rejects.toThrow(sentence)
})
