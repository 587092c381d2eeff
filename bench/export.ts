// Frames per second from raw frames in memory to a finished 1080p H.264 file, beside ffmpeg alone, told the same, on the
// same frames from a pipe. The two take turns, and the middle one of each counts.
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { videoEncoder } from "../src/main/export/codec/choose-encoder"
import { encoderArgs, framePixels } from "../src/main/export/encoder-args"
import { inForm, paint, planOf, TestWorker } from "../src/main/export/test-worker"
import { normalizeExport } from "../src/shared/export/settings"
import { encodeAlone } from "./figures/encoder-alone"
import { usualRates } from "./figures/measure"

const WIDTH = 1920
const HEIGHT = 1080
const DRAWN = 24
const TURNS = 10
const ROUNDS = 4

/** A gradient behind a square that moves on from frame to frame. */
const frames = Array.from({ length: DRAWN }, (_, n) =>
  paint(WIDTH, HEIGHT, (x, y) => {
    const isSquare = x > n * 60 && x < n * 60 + 300 && y > 300 && y < 700
    return [isSquare ? 230 : x >> 3, y >> 2, ((x - n * 24) & 255) >> 1, 255]
  }),
)

const plan = planOf({ width: WIDTH, height: HEIGHT, frames: DRAWN * TURNS })
const folder = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
const raw = join(folder, "frames.raw")
// The first export of a run finds out which encoder works.
const encoder = await videoEncoder("avc")
// ffmpeg gets the very frames that the worker sends.
await writeFile(raw, Buffer.concat(frames.map((frame) => inForm(framePixels(plan, encoder), frame, plan))))

async function exported(): Promise<void> {
  const worker = new TestWorker()
  await worker.export(join(folder, "exported.mp4"), { ...plan, picture: (frame) => frames[frame % DRAWN]! }).finished
}

function ffmpegAlone(): Promise<void> {
  const args = encoderArgs(plan, normalizeExport(), encoder, undefined, join(folder, "alone.mp4"))
  return encodeAlone(raw, args, TURNS)
}

const [ours, alone] = await usualRates(plan.frames, ROUNDS, [exported, ffmpegAlone])
await rm(folder, { recursive: true })
console.log(`${encoder.name}: ${ours.toFixed(1)} frames/s exported, ${alone.toFixed(1)} by ffmpeg alone`)
console.log(`${Math.round((100 * ours) / alone)} %`)
