import { z } from "zod"
import { invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { clampScale, MIN_SILENCE, silentRuns, waveformLayout } from "../../../shared/sheet"
import { mediaFile, outputFileField, scaleField, windowEnd, windowStart } from "../../calls/fields"
import { outputFile, saveOutput } from "../../calls/output"
import { clampedWindow } from "../../calls/times"
import { tool } from "../../calls/tool"
import { streamPeaks } from "../../media/sound/peaks"
import type { Worker } from "../../windows/worker"
import { type MediaPlaces, openAudio } from "../media-file"

export const mediaWaveform = ({ worker, ...places }: MediaPlaces & { worker: Worker }) =>
  tool({
    name: "media_waveform",
    title: "See the sound of a file",
    description:
      "Shows the sound of a file as a waveform under a time ruler, silences in red, and lists the silences in seconds, the peak and the mean level in dB. Use it to find where somebody speaks, and to cut on pauses.",
    example: { projectId: "teaser", path: "talk.mp4", minSilence: 0.5 },
    input: {
      ...mediaFile,
      start: windowStart,
      end: windowEnd,
      threshold: z
        .number()
        .max(0)
        .optional()
        .describe("What counts as silent, in dB: -40 finds pauses in a noisy room. Defaults to -53."),
      minSilence: z
        .number()
        .nonnegative()
        .optional()
        .describe("The shortest silence to list, in seconds. Defaults to 0.4."),
      scale: scaleField,
      output: outputFileField,
    },
    readOnly: true,
    async run({ threshold, minSilence = MIN_SILENCE, scale, output, ...given }, { signal }) {
      const { file, track, probed, duration } = await openAudio(places, given, signal)
      const [start, end] = clampedWindow(given, duration)
      const wanted = await outputFile(output, "waveform", "png")
      const zoom = clampScale(scale)
      const { peaksPerSecond } = waveformLayout(zoom, end - start)
      const { sampleRate, channels } = track
      const heard = await streamPeaks(file, { start, end, peaksPerSecond, sampleRate, channels, signal })
      if (heard.peaks.length === 0) {
        throw invalidInput(
          "No audio could be decoded from that span. Try another window, or check the file with media_probe.",
        )
      }

      const silentPeak = threshold === undefined ? undefined : Math.floor(255 * Math.sqrt(10 ** (threshold / 20)))
      const runs = silentRuns(heard.peaks, Math.max(1, Math.round(minSilence * peaksPerSecond)), silentPeak)
      const picture = probed.tracks.find(({ type }) => type === "video")
      const order = {
        peaks: heard.peaks,
        silences: runs.map(([start, end]) => ({ start, end })),
        scale: zoom,
        duration: end - start,
        fps: picture?.fps || 30,
        start,
      }
      const png = await worker.ask("waveform", order, signal)
      const path = await saveOutput(wanted, png)
      const inFile = (peak: number) => round(Math.min(end, start + peak / peaksPerSecond))
      return {
        output: {
          path,
          silences: runs.map(([from, to]) => ({ start: inFile(from), end: inFile(to) })),
          peak: decibels(heard.peak ** 2),
          rms: decibels(heard.meanSquare),
        },
        images: [{ path, png }],
      }
    },
  })

const decibels = (power: number) => (power > 0 ? round(10 * Math.log10(power), 1) : null)
