import { Failure } from "../../../shared/failure"
import { ffmpegFailure, streamFfmpeg } from "../ffmpeg"
import { pictureAt } from "./picture-input"

const STALLED_MS = 120_000

interface RawFrames {
  /** Seconds in the file. */
  start?: number
  /** The filters that make frames of the wanted size; at a rate of their own they begin with `framesAt`. */
  vf: string
  /** The size of one frame, three bytes a pixel. */
  frameBytes: number
  batchFrames: number
  maxFrames: number
  signal?: AbortSignal
}

/** Decodes a file in batches of RGB frames; the decoder waits while one is worked on. */
export async function readRawFrames(
  path: string,
  { start = 0, vf, frameBytes, batchFrames, maxFrames, signal }: RawFrames,
  onBatch: (frames: Buffer, count: number) => void | Promise<void>,
): Promise<void> {
  const { args, filters, colours } = await pictureAt(path, start)
  const output = [
    "-fps_mode",
    "passthrough",
    "-frames:v",
    String(maxFrames),
    "-f",
    "rawvideo",
    "-pix_fmt",
    "rgb24",
    "pipe:1",
  ]
  const stall = new AbortController()
  const watch = () =>
    setTimeout(() => stall.abort(new Failure("timeout", "ffmpeg stopped producing frames.")), STALLED_MS)
  let clock = watch()

  const newBatch = () => Buffer.allocUnsafe(frameBytes * batchFrames)
  let batch = newBatch()
  let held = 0
  const handOver = async () => {
    const count = Math.floor(held / frameBytes)
    if (count > 0) await onBatch(batch.subarray(0, count * frameBytes), count)
    batch = newBatch()
    held = 0
  }
  try {
    const { code, stderr } = await streamFfmpeg(
      [...args, "-an", "-sn", "-vf", [...filters, vf, ...colours].join(","), ...output],
      async (chunk) => {
        clearTimeout(clock)
        for (let at = 0; at < chunk.length; ) {
          const taken = chunk.copy(batch, held, at)
          at += taken
          held += taken
          if (held === batch.length) await handOver()
        }
        clock = watch()
      },
      signal ? AbortSignal.any([signal, stall.signal]) : stall.signal,
    )
    await handOver()
    if (code !== 0) throw ffmpegFailure(stderr, code, 2)
  } finally {
    clearTimeout(clock)
  }
}
