import type { AudioClip } from "../../../../shared/export/plan"
import { Failure } from "../../../../shared/failure"
import { lastLines } from "../../ffmpeg"
import { clipSamples } from "../../sound/placement"
import { streamSamples } from "../../sound/samples"
import { audibleEdges } from "./clip-edges"
import { graphFile } from "./graph-file"
import { LOUDNESS_FILTER, measuringSignal, namedLoudness } from "./levels"
import { audioMix, MIX_RATE } from "./mix-graph"
import { type MixIssue, MixMeter } from "./mix-meter"

/** What one listen to a mix finds. */
export interface MixReading {
  issues: MixIssue[]
  /** The highest sample, in dBFS. */
  peakDb: number
  /** Integrated loudness; null for silence. */
  lufs: number | null
  beds: BedReading[]
}

export interface BedReading {
  /** The clip's place in the list. */
  clip: number
  /** The bed by itself. */
  lufs: number | null
  /** Everything while the bed plays. */
  mixLufs: number | null
}

/** Listens to a whole mix, without its master; `beds` are the clips to weigh against the rest. */
export async function meterMix(
  clips: readonly AudioClip[],
  duration: number,
  signal?: AbortSignal,
  onProgress: (done: number) => void = () => {},
  beds: readonly number[] = [],
): Promise<MixReading> {
  const { inputs, graph } = audioMix(clips, 0, duration, undefined, beds)
  const file = await graphFile([graph, ...meters(clips, beds)].join(";"))
  const meter = new MixMeter(audibleEdges(clips))
  const listen = (samples: Float32Array) => {
    meter.push(samples)
    onProgress(Math.min(1, meter.duration / Math.max(1 / MIX_RATE, duration)))
  }
  const output = ["-map", "[meter]", "-t", duration.toFixed(4), "-ar", String(MIX_RATE)]
  const args = ["-loglevel", "info", "-nostats", ...inputs, ...file.args, ...output]
  const { code, stderr } = await streamSamples("f32", 2, args, listen, measuringSignal(duration, signal)).finally(
    file.remove,
  )
  if (code !== 0) throw new Failure("failed", `ffmpeg could not mix the audio: ${lastLines(stderr, 1)}`)

  const lufs = namedLoudness(stderr, "mix")
  return {
    issues: meter.issues(lufs),
    peakDb: meter.peakDb,
    lufs,
    beds: beds.map((clip) => ({
      clip,
      lufs: namedLoudness(stderr, `clip${clip}`),
      mixLufs: namedLoudness(stderr, `span${clip}`),
    })),
  }
}

/** Hears the whole mix and, for each bed, the bed alone and the mix while it plays. */
function meters(clips: readonly AudioClip[], beds: readonly number[]): string[] {
  const heard = (name: string) => LOUDNESS_FILTER.replace("ebur128", `ebur128@${name}`)
  return [
    `[aout]asplit=${beds.length + 1}[whole]${beds.map((i) => `[span${i}]`).join("")}`,
    `[whole]${heard("mix")},aformat=sample_fmts=flt:channel_layouts=stereo[meter]`,
    ...beds.flatMap((i) => {
      const { at, duration } = clips[i]!
      const { first, length } = clipSamples(at, duration, MIX_RATE)
      return [
        `[tap${i}]atrim=end_sample=${length},${heard(`clip${i}`)},anullsink`,
        `[span${i}]atrim=start_sample=${first}:end_sample=${first + length},${heard(`span${i}`)},anullsink`,
      ]
    }),
  ]
}
