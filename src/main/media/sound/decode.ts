import { ffmpeg } from "../ffmpeg"
import { type Span, spanArgs, trackOf } from "./samples"

export interface PcmOptions extends Span {
  /** Samples a second. */
  rate?: number
  signal?: AbortSignal
}

/** So sample 0 lies at the span's start, also where the sound begins later than the picture. */
export const FROM_SPAN_START = ["-af", "aresample=async=1:first_pts=0"]

/** How sound is decoded for whoever counts its samples. */
export async function pcmArgs(path: string, { rate = 16_000, ...span }: Omit<PcmOptions, "signal">): Promise<string[]> {
  const track = await trackOf(path)
  return [...spanArgs(path, { ...span, track }), ...FROM_SPAN_START, "-ar", String(rate)]
}

/** A file's sound as one channel of 16-bit samples. */
export async function decodePcm(path: string, { signal, ...options }: PcmOptions = {}): Promise<Int16Array> {
  const bytes = await ffmpeg([...(await pcmArgs(path, options)), "-ac", "1", "-f", "s16le", "pipe:1"], { signal })
  const { buffer, byteOffset, length } = bytes
  return new Int16Array(buffer.slice(byteOffset, byteOffset + length - (length % 2)) as ArrayBuffer)
}

/** Writes a file's sound as speech programs want it: WAV, one channel, 16 bits, 16 kHz. */
export async function writeWav16k(
  path: string,
  out: string,
  options: Span & { signal?: AbortSignal } = {},
): Promise<void> {
  const { signal, ...span } = options
  await ffmpeg(["-y", ...(await pcmArgs(path, span)), "-ac", "1", "-c:a", "pcm_s16le", out], { signal })
}
