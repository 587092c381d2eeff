import { join } from "node:path"
import { expect, test } from "vitest"
import type { ExportConfig } from "../../shared/export/settings"
import { ffmpeg, ffprobePath, run } from "../media/ffmpeg"
import { testFolder } from "../media/test-media"
import { finishJob } from "./queue/job-views"
import { clipOf, type Pixel, paint, TestWorker } from "./test-worker"

const folder = testFolder()
const worker = new TestWorker()

const PATCHES: Pixel[] = [
  ...([
    [255, 0, 0, 255],
    [0, 255, 0, 255],
    [0, 0, 255, 255],
    [255, 255, 255, 255],
  ] as const),
  ...([
    [0, 0, 0, 255],
    [128, 128, 128, 255],
    [200, 100, 50, 255],
    [50, 100, 200, 255],
  ] as const),
  ...([
    [255, 255, 0, 255],
    [30, 60, 90, 255],
    [240, 200, 180, 255],
    [180, 20, 240, 255],
  ] as const),
]
const patches = paint(128, 96, (x, y) => PATCHES[(y >> 5) * 4 + (x >> 5)]!)
const halfWhite = paint(128, 96, () => [255, 255, 255, 128])

test.concurrent.each<[name: string, rate: string, config: ExportConfig]>([
  ["avc.mp4", "30000/1001", {}],
  ["hevc.mp4", "25", { video: { codec: "hevc", rateControl: "quality", quality: "best" } }],
  ["av1.mp4", "24", { video: { codec: "av1" }, audio: { loudness: -16 } }],
  ["avc.mov", "60000/1001", { video: { rateControl: "cbr", bitrate: 1e6 } }],
  ["hevc.mov", "30", { video: { codec: "hevc", rateControl: "cbr", bitrate: 1e6 } }],
  ["prores.mov", "24000/1001", { video: { codec: "prores" }, audio: { loudness: -18 } }],
  ["4444.mov", "50", { video: { codec: "prores", profile: "4444" }, audio: { codec: "aac", loudness: -23 } }],
  ["vp9.webm", "30000/1001", { audio: { sampleRate: 44_100 } }],
  ["vp8.webm", "25", { video: { codec: "vp8" } }],
  ["av1.webm", "60", { video: { codec: "av1", rateControl: "quality", quality: "best" } }],
  ["sound.wav", "", { audio: { loudness: -20, bitDepth: 16, sampleRate: 44_100 } }],
  ["sound.mp3", "", { audio: { loudness: -14 } }],
  ["sound.m4a", "", { audio: { loudness: -14 } }],
  ["sound.ogg", "", { audio: { loudness: -12, truePeak: -3 } }],
])("%s holds what was drawn and mixed", async (name, rate, config) => {
  const noise = await folder.make(`${name}.flac`, "-f", "lavfi", "-i", "anoisesrc=c=pink:a=0.2:r=48000:d=1.2:seed=7")
  const path = join(folder.path, name)
  const [num = 30, den = 1] = rate.split("/").map(Number)
  const fps = rate ? num / den : 30
  const frames = Math.round(fps)
  const job = worker.export(
    path,
    { fps, frames, picture: () => patches, audio: [clipOf(noise, { duration: 1.2 })] },
    config,
  )
  const { audio, warnings } = await finishJob(job)

  const { streams, format } = await read(path)
  expect(Math.abs(format.duration - frames / fps)).toBeLessThan(0.05)
  expect(Math.abs(audio!.lufs! - (config.audio?.loudness ?? -14))).toBeLessThanOrEqual(0.5)
  expect(audio!.truePeak).toBeLessThanOrEqual(config.audio?.truePeak ?? -1)
  expect(warnings).toBeUndefined()

  if (!rate) return expect(streams).toHaveLength(1)
  expect(streams[0]).toMatchObject({
    nb_read_frames: String(frames),
    r_frame_rate: den === 1 ? `${rate}/1` : rate,
    color_range: "tv",
  })
  const picture = await pictureOf(path)
  const off = PATCHES.flatMap((patch, i) => {
    const shown = picture((i % 4) * 32 + 16, (i >> 2) * 32 + 16)
    return patch.map((value, channel) => Math.abs(value - shown[channel]!))
  })
  expect(Math.max(...off)).toBeLessThanOrEqual(2)
})

test.concurrent.each<[name: string, config: ExportConfig, white: Pixel]>([
  ["flat.mp4", {}, [128, 128, 128, 255]],
  ["flat.mov", { video: { codec: "prores", profile: "422" } }, [128, 128, 128, 255]],
  ["alpha.mov", { video: { codec: "prores", profile: "4444" } }, [255, 255, 255, 128]],
  ["alpha-9.webm", {}, [255, 255, 255, 128]],
  ["alpha-8.webm", { video: { codec: "vp8" } }, [255, 255, 255, 128]],
])("%s keeps what is see-through, or shows it on black", async (name, config, white) => {
  const path = join(folder.path, name)
  await worker.export(path, { frames: 5, alpha: true, picture: () => halfWhite }, config).finished
  const decoder = name.startsWith("alpha-") ? ["-c:v", `libvpx${name.includes("9") ? "-vp9" : ""}`] : []
  const shown = (await pictureOf(path, ...decoder))(64, 48)
  for (const [channel, value] of white.entries()) expect(Math.abs(shown[channel]! - value)).toBeLessThanOrEqual(2)
})

async function read(path: string) {
  const args = ["-v", "error", "-count_frames", "-show_streams", "-show_format", "-of", "json", path]
  return JSON.parse((await run(ffprobePath(), args)).stdout.toString())
}

/** The first frame, decoded as exactly as ffmpeg can. */
async function pictureOf(path: string, ...decoder: string[]) {
  const exact = "scale=flags=accurate_rnd+full_chroma_int+full_chroma_inp"
  const output = ["-frames:v", "1", "-f", "rawvideo", "-pix_fmt", "rgba", "pipe:1"]
  const rgba = await ffmpeg([...decoder, "-i", path, "-vf", exact, ...output])
  return (x: number, y: number) => [...rgba.subarray((y * 128 + x) * 4, (y * 128 + x) * 4 + 4)]
}
