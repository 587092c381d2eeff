import { z } from "zod"
import { invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { mediaFile, windowEnd, windowStart } from "../../calls/fields"
import { clampedWindow } from "../../calls/times"
import { tool } from "../../calls/tool"
import { attributeText } from "../../edit/literal"
import { type MediaPlaces, openVideo } from "../../library/media-file"
import { framesAt } from "../../media/frames/picture-input"
import { readRawFrames } from "../../media/frames/raw-frames"
import { letterbox, YUNET_SIZE } from "../../model-process/frames/yunet"
import { type CropPlan, type Placement, placement, planCrop, SMOOTH_S } from "../faces/crop-plan"
import type { FaceFinder } from "../faces/face-finder"
import type { Sample } from "../faces/follow"

const MAX_SECONDS = 1800
const BATCH_FRAMES = 16
const EVERY_S = 0.25

/** With so much of the face's time in one still crop, it need not move. */
const HOLDS_STILL = 0.95

export const mediaTrack = ({ frameModels, ...places }: MediaPlaces & { frameModels: FaceFinder }) =>
  tool({
    name: "media_track",
    title: "Keep a face in a picture of another shape",
    description:
      "Follows a face through a video and tells how to place that in a scene of another shape, so that a wide interview becomes a vertical one with the speaker in it. jsx is the finished <video> element, with keyframes where the picture has to move; they count in the file's time, so sourceIn and sourceOut can be added. Where the file has cuts, call it for each shot, with start and end. Look at the result with capture.",
    example: { projectId: "teaser", path: "talk.mp4", width: 1080, height: 1920 },
    input: {
      ...mediaFile,
      start: windowStart,
      end: windowEnd,
      width: z.number().int().min(1).optional().describe("Of the scene. Defaults to 1080."),
      height: z.number().int().min(1).optional().describe("Of the scene. Defaults to 1920."),
      every: z
        .number()
        .min(0.02)
        .max(60)
        .optional()
        .describe(`Seconds between the frames that are looked at. Defaults to ${EVERY_S}.`),
      smooth: z
        .number()
        .min(0)
        .optional()
        .describe(`Seconds over which movements are evened: more is calmer. Defaults to ${SMOOTH_S}.`),
    },
    readOnly: true,
    async run({ width = 1080, height = 1920, every = EVERY_S, smooth, ...given }, { signal, progress }) {
      const { file, track, duration } = await openVideo(places, given, signal)
      const [start, end] = clampedWindow(given, duration)
      if (end - start > MAX_SECONDS) {
        throw invalidInput(
          `That span is ${Math.round(end - start)} s, and one call tracks at most ${MAX_SECONDS} s. Split it with start and end.`,
        )
      }
      const source = { width: track.width ?? 1920, height: track.height ?? 1080 }
      const samples = await findFaces()
      if (samples.length === 0) {
        throw invalidInput("No frames could be read from that span. Check the file with media_probe.")
      }
      const plan = planCrop(samples, source, width / height, smooth)
      if (!plan) {
        return {
          sampled: samples.length,
          seen: 0,
          note: "No face was found in that span, so there is no path to follow. Frame it by hand: media_grab shows the picture.",
        }
      }
      const placed = placement(plan, source, { width, height })
      const keyframes = plan.still.inside >= HOLDS_STILL ? [] : placed.keyframes
      const note = notesOn(plan)
      return {
        sampled: samples.length,
        seen: plan.seen,
        crop: plan.crop,
        inside: plan.inside,
        still: { ...placed.still, inside: plan.still.inside },
        video: { width: placed.width, height: placed.height },
        keyframes,
        jsx: videoElement(given.path, { ...placed, keyframes }),
        ...(note && { note }),
      }

      async function findFaces(): Promise<Sample[]> {
        await frameModels.prepareFaces(signal)
        const { scale, vf } = letterbox(source.width, source.height)
        const maxFrames = Math.max(1, Math.floor((end - start) / every) + 1)
        const samples: Sample[] = []
        const frames = {
          start,
          vf: `${framesAt(1 / every)},${vf}`,
          ...{ frameBytes: YUNET_SIZE ** 2 * 3, batchFrames: BATCH_FRAMES, maxFrames, signal },
        }
        await readRawFrames(file, frames, async (rgb, count) => {
          for (const faces of await frameModels.detectFaces(rgb, count, scale, signal)) {
            samples.push({ time: round(start + samples.length * every), faces })
          }
          progress(samples.length / maxFrames, "Looking for faces")
        })
        return samples
      }
    },
  })

function notesOn({ seen, still, inside }: CropPlan): string {
  const percent = (share: number) => `${Math.round(share * 100)}%`
  const notes: string[] = []
  if (seen < 0.8) {
    notes.push(`A face was seen in ${percent(seen)} of the samples; between sightings the crop holds still.`)
  }
  if (still.inside >= HOLDS_STILL) {
    notes.push(
      `The face stays inside one still crop ${percent(still.inside)} of the time, so the placement holds still, with no keyframes.`,
    )
  } else if (inside < 0.9) {
    notes.push("The face leaves the moving crop at times. Lower smooth, or sample more often with every.")
  }
  return notes.join(" ")
}

/**
 * As an agent puts it into a scene. The few points of the path are enough for even ways between them: with an easing the
 * picture would fall behind a face that walks on, and lose it.
 */
function videoElement(src: string, { width, height, still, keyframes }: Placement): string {
  const attributes = Object.entries({ src, width, height, ...still }).map(([name, value]) => attributeText(name, value))
  const tracks = (["x", "y"] as const)
    .filter((axis) => keyframes.some((keyframe) => keyframe[axis] !== keyframes[0]![axis]))
    .flatMap((axis) => [
      `  <keyframeTrack property="${axis}">`,
      ...keyframes.map(({ time, [axis]: value }) => `    <keyframe time={${time}} value={${value}} />`),
      "  </keyframeTrack>",
    ])
  const element = `<video ${attributes.join(" ")}`
  return tracks.length === 0 ? `${element} />` : [`${element}>`, ...tracks, "</video>"].join("\n")
}
