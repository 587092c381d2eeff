import { z } from "zod"
import { invalidInput } from "../../shared/failure"
import { round } from "../../shared/numbers"
import { mediaFile, timeField } from "../calls/fields"
import { writes } from "../calls/named-files"
import { readPositiveTime } from "../calls/times"
import { type Tool, tool } from "../calls/tool"
import { localMedia, type MediaPlaces } from "../library/media-file"
import { requireProject } from "../projects/known-project"
import { MODEL_IDS } from "./sam-models"
import type { Segmenter, SegmentInput } from "./segmenter"

const share = z.number().min(0).max(1)
const points = z.array(z.strictObject({ x: share, y: share })).optional()

/** Cutting things and people out of videos. */
export const segmentationTools = ({ segmenter, ...places }: MediaPlaces & { segmenter: Segmenter }): Tool[] => [
  tool({
    name: "media_segment",
    title: "Cut something out of a video",
    description:
      'Finds a person or thing in a video by points on it, and follows it. Begin with preview: true and look at the picture: what is tinted is left out. Correct it with more points or with exclude, then call without preview. The mask then goes into the project\'s library while you do something else; context tells under masks how far it is. In a film, <video src="talk.mp4"><effect type="opacity"><mask src={src} sourceIn={start} /></effect></video> shows only what was cut out, with src and start from the answer; other effects change only that, or with inverted everything else.',
    example: { projectId: "teaser", path: "talk.mp4", time: 2, points: [{ x: 0.5, y: 0.4 }], preview: true },
    input: {
      ...mediaFile,
      time: timeField.optional().describe("The frame that the points are on, in source time. Defaults to 0."),
      points: points.describe("Points on the object, as shares of the frame: the middle is { x: 0.5, y: 0.5 }."),
      exclude: points.describe("Points that are not on it."),
      box: z
        .array(z.number())
        .length(4)
        .optional()
        .describe("A box around it in place of points: [left, top, right, bottom], as shares of the frame.")
        .meta({ examples: [[0.3, 0.1, 0.7, 0.9]] }),
      preview: z.boolean().optional().describe("true: only shows what is found on that frame, and writes no mask."),
      start: timeField.optional().describe("Where to begin following it, in source time. Defaults to the start."),
      end: timeField.optional().describe("Where to stop, in source time. Defaults to the end of the video."),
      model: z
        .enum(MODEL_IDS)
        .optional()
        .describe("Larger ones give finer edges and take many times as long. Defaults to tiny."),
      output: writes(
        z
          .string()
          .min(1)
          .optional()
          .describe("The mask's path in the library, or an absolute one, for which the call waits until it is done."),
      ),
    },
    async run({ path, projectId, ...given }, { signal, progress }) {
      const input = readInput({ path, ...given })
      const abs = await localMedia(places, { path, projectId })
      const project = projectId === undefined ? undefined : requireProject(places.projects, projectId).id
      const onProgress = (done: number, total: number) => progress(done / total, `Followed it in ${done} frames`)
      return segmenter.run(input, { projectId: project, abs, signal, onProgress })
    },
  }),
]

type Time = z.output<typeof timeField>
type Given = Omit<SegmentInput, "time" | "start" | "end" | "box"> & {
  time?: Time
  start?: Time
  end?: Time
  box?: number[]
}

/** Refuses what contradicts itself, before any file is touched. */
function readInput({ time: at, start: from, end: to, box, ...given }: Given): SegmentInput {
  const time = readPositiveTime("time", at) ?? 0
  const start = readPositiveTime("start", from)
  const end = readPositiveTime("end", to)
  const input = { ...given, time, start, end, box: box as SegmentInput["box"] }
  if (!given.points?.length && !box) {
    throw invalidInput("Say what to track: pass points on the object, or a box around it.")
  }
  if (box) checkBox(box)
  if (given.preview) {
    if (start === undefined && end === undefined && given.output === undefined) return input
    throw invalidInput(
      "preview shows one frame and writes no mask, so it takes no start, end or output. Drop those, or drop preview to track.",
    )
  }
  if (end !== undefined && (start ?? 0) >= end) {
    throw invalidInput(`start (${round(start ?? 0)} s) must come before end (${round(end)} s). Fix the span to track.`)
  }
  const inside = "Prompt on a frame inside the span."
  if (start !== undefined && time < start) {
    throw invalidInput(`time (${round(time)} s) is before start (${round(start)} s). ${inside}`)
  }
  if (end !== undefined && time >= end) {
    throw invalidInput(`time (${round(time)} s) must be before end (${round(end)} s). ${inside}`)
  }
  return input
}

function checkBox(box: number[]): void {
  const [left = 0, top = 0, right = 0, bottom = 0] = box
  if (left >= right || top >= bottom) {
    throw invalidInput(
      "box runs [left, top, right, bottom], so left must be under right and top under bottom. Reorder it.",
    )
  }
  if (box.every((value) => value >= 0 && value <= 1)) return
  throw invalidInput("box coordinates are fractions of the frame, from 0 to 1. Divide pixels by the frame size.")
}
