import { ffmpegFailure } from "../ffmpeg"
import { pcmArgs } from "./decode"
import { type Span, streamSamples } from "./samples"

export interface PeaksOptions extends Span {
  peaksPerSecond: number
  sampleRate?: number
  channels?: number
  signal?: AbortSignal
}

export interface Peaks {
  /** One byte for each stretch: the square root of its loudest sample, so that quiet passages stay visible. */
  peaks: Uint8Array
  /** The loudest sample of all, from 0 to 1 (more where the sound clips). */
  peak: number
  /** The mean of all samples squared. */
  meanSquare: number
}

/** The waveform and levels of a file of any length; its samples are never held. */
export async function streamPeaks(path: string, options: PeaksOptions): Promise<Peaks> {
  const { peaksPerSecond, signal, ...span } = options
  const rate = options.sampleRate || 48_000
  const channels = Math.min(options.channels || 2, 8)
  const framesPerPeak = rate / peaksPerSecond
  const peaks: number[] = []
  let [peak, squares, count, frame, loudest] = [0, 0, 0, 0, 0]
  const close = () => peaks.push(Math.floor(255 * Math.min(1, Math.sqrt(loudest))))

  const args = await pcmArgs(path, { ...span, rate })
  const { code, stderr } = await streamSamples(
    "f32",
    channels,
    args,
    (samples) => {
      for (let i = 0; i < samples.length; frame++) {
        while (frame >= (peaks.length + 1) * framesPerPeak) {
          close()
          loudest = 0
        }
        for (const end = i + channels; i < end; i++) {
          const level = Math.abs(samples[i]!)
          if (level > loudest) loudest = level
          squares += level * level
        }
        if (loudest > peak) peak = loudest
      }
      count += samples.length
    },
    signal,
  )
  if (code !== 0) throw ffmpegFailure(stderr, code, 2)
  if (frame > 0) close()
  return { peaks: Uint8Array.from(peaks), peak, meanSquare: count > 0 ? squares / count : 0 }
}
