import { ffmpeg } from "../media/ffmpeg"
import type { CloudAudio } from "./cloud/call"

/** Samples a second of what is put together here. */
export const RATE = 44_100

/** The samples of one channel. */
export async function decode({ bytes, raw }: CloudAudio, signal?: AbortSignal): Promise<Float32Array> {
  const input = raw ? ["-f", "s16le", "-ar", String(raw.rate), "-ac", "1", "-i", "pipe:0"] : ["-i", "pipe:0"]
  const output = ["-vn", "-ac", "1", "-ar", String(RATE), "-f", "f32le", "pipe:1"]
  const decoded = await ffmpeg([...input, ...output], { input: bytes, signal })
  const samples = new Float32Array(Math.floor(decoded.length / Float32Array.BYTES_PER_ELEMENT))
  new Uint8Array(samples.buffer).set(decoded.subarray(0, samples.byteLength))
  return samples
}
