/*
 * Turns a video, or a span of it, into one picture of evenly spaced frames. The main process works
 * out the layout and the times and has the frames decoded at thumbnail size; the worker then draws
 * them with the ruler. Both sides must agree on scale, aspect, start and step, so these travel
 * with the frames.
 */
import { clampScale, filmstripLayout } from "../../../shared/sheet"
import { mediaFile, outputFileField, scaleField, windowEnd, windowStart } from "../../calls/fields"
import { outputFile, saveOutput } from "../../calls/output"
import { clampedWindow } from "../../calls/times"
import { tool } from "../../calls/tool"
import { grabFrames } from "../../media/frames/grab-frame"
import type { Worker } from "../../windows/worker"
import { type MediaPlaces, openVideo } from "../media-file"

export const mediaFilmstrip = ({ worker, ...places }: MediaPlaces & { worker: Worker }) =>
  tool({
    name: "media_filmstrip",
    title: "See a video file as a filmstrip",
    description:
      "Shows a video file, or a span of it, as one picture of frames in rows under a time ruler (HH:MM:SS:FF). Use it to find shots, takes and cuts: first over the whole file, then over the part that matters.",
    example: { projectId: "teaser", path: "talk.mp4", start: 10, end: 40 },
    input: { ...mediaFile, start: windowStart, end: windowEnd, scale: scaleField, output: outputFileField },
    readOnly: true,
    async run({ scale, output, ...given }, { signal }) {
      const { file, track, rate, duration } = await openVideo(places, given, signal)
      const [start, end] = clampedWindow(given, duration)
      const wanted = await outputFile(output, "filmstrip", "png")
      const zoom = clampScale(scale)
      const aspect = (track.width ?? 1920) / (track.height ?? 1080)
      const { cells, thumbW, thumbH } = filmstripLayout(zoom, aspect)
      // A cell never covers less than one frame, or neighbours would repeat: 1 s at 25 fps over 60
      // cells steps by 0.04 s, not 0.017, and fills just 25 cells.
      const secPerCell = Math.max((end - start) / cells, 1 / rate)
      // The middle of the last frame, clear of rounding at its edges: 9.98 s for 10 s at 25 fps.
      const lastFrame = Math.max(0, duration - 0.5 / rate)

      const times = Array.from({ length: cells }, (_, i) => start + i * secPerCell).filter((time) => time < end)
      const shown = times.map((time) => Math.min(time, lastFrame))
      const size = { width: thumbW, height: thumbH }
      const grabbed = await grabFrames(file, shown, { cover: size, signal })
      // A frame that fails leaves a gap instead of failing the strip, and the others keep their
      // places in time.
      const frames = grabbed.map((png) => (png instanceof Error ? null : png))
      const order = { frames, scale: zoom, aspect, secPerCell, fps: rate, start }
      const png = await worker.ask("filmstrip", order, signal)
      const path = await saveOutput(wanted, png)
      return { output: { path }, images: [{ path, png }] }
    },
  })
