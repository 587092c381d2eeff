/*
 * Picks moments of a video and gives their frames back as labelled contact sheets or as single
 * pictures. The request is checked first, then becomes a list of seconds by one of three ways:
 * exact times, an even spread, or automatic choice. Each second is tied to a frame that exists and
 * gets that frame's timecode. The same decoding step serves both outputs; for sheets, the worker
 * then puts the pictures together.
 */
import { z } from "zod"
import { Failure, invalidInput } from "../../../shared/failure"
import { exactRate, shownFrame } from "../../../shared/frame-rate"
import { round } from "../../../shared/numbers"
import { sheetPlan, splitSheets } from "../../../shared/sheet"
import { timecode } from "../../../shared/time"
import { mediaFile, outputFolderField, separateField, timeField, windowEnd, windowStart } from "../../calls/fields"
import { type NamedImage, outputFolder, refuseSheetsWithSeparate, saveImages } from "../../calls/output"
import { clampedWindow, readTime, type TimeInput } from "../../calls/times"
import { tool } from "../../calls/tool"
import { AUTO, pickAutoFrames } from "../../media/frames/auto-frames"
import { grabFrames } from "../../media/frames/grab-frame"
import { fingerprints } from "../../media/frames/prints"
import type { Worker } from "../../windows/worker"
import { type MediaPlaces, type OpenedMedia, openVideo } from "../media-file"

/**
 * Holds for every way of choosing moments, unless the caller passes uncapped.
 */
const MAX_FRAMES = 100

/** The most pixels that one frame may have. */
const PIXEL_BUDGET = {
  small: 384 ** 2,
  medium: 768 ** 2,
  large: 1536 ** 2,
  fullres: Number.POSITIVE_INFINITY,
}

interface Size {
  width: number
  height: number
}

interface Asked {
  times?: TimeInput[]
  count?: number
  auto?: boolean
  start?: TimeInput
  end?: TimeInput
}

/** A moment of the file, on one of its frames. */
interface Moment {
  /**
   * The second to decode at, which may lie anywhere within the frame; the label names the frame
   * itself.
   */
  time: number
  label: string
}

export const mediaGrab = ({ worker, ...places }: MediaPlaces & { worker: Worker }) =>
  tool({
    name: "media_grab",
    title: "Look at frames of a video file",
    description:
      "Shows you single frames of a video file on contact sheets labelled with their times. Give times, or let auto choose the moments that show something new (best for footage you don't know), or spread count frames evenly. For frames of your composition use capture.",
    example: { projectId: "teaser", path: "talk.mp4", times: [2, 4.5] },
    input: {
      ...mediaFile,
      times: z
        .array(timeField)
        .optional()
        .describe(
          'Times in the file: seconds, "10ms", "45f" (frames at 30 per second) or "MM:SS"; a negative one counts back from the end. Defaults to the first frame.',
        ),
      count: z
        .number()
        .int()
        .min(1)
        .optional()
        .describe("How many frames to spread evenly over the window; with auto, how many at most."),
      auto: z
        .boolean()
        .optional()
        .describe("true: chooses the distinct moments of the window, 30 at most unless count."),
      start: windowStart,
      end: windowEnd,
      perSheet: z.number().optional().describe("How many frames go on one contact sheet, 1 to 12."),
      separate: separateField,
      quality: z
        .enum(["small", "medium", "large", "fullres"])
        .optional()
        .describe("The size of each frame: 1080p footage comes as 512, 1024 or 1920 pixels wide."),
      uncapped: z.boolean().optional().describe(`true: allows more than ${MAX_FRAMES} frames.`),
      output: outputFolderField,
    },
    readOnly: true,
    async run({ perSheet, separate, quality, uncapped, output, ...given }, { signal }) {
      // Comes before the file is opened, so a request that contradicts itself costs no decoding.
      refuseContradictions(given)
      refuseSheetsWithSeparate(separate, perSheet)
      const opened = await openVideo(places, given, signal)
      const times = await momentsOf(given, opened, signal)
      if (times.length > MAX_FRAMES && !uncapped) {
        throw invalidInput(
          `That asks for ${times.length} frames, more than the ${MAX_FRAMES} allowed. Narrow the request, or pass uncapped when you really need them all.`,
        )
      }
      const moments = times.map((given) => momentOf(given, opened))
      // Separate pictures default to small, while sheets start from the full size because the
      // sheet plan limits their cells anyway.
      const size = fitToBudget(opened.track, PIXEL_BUDGET[quality ?? (separate ? "small" : "fullres")])
      const folder = await outputFolder(output, "grab")
      const pictures = separate
        ? await frames(opened.file, moments, quality === "fullres" ? undefined : size, signal)
        : await sheets(worker, opened.file, moments, size, perSheet, signal)
      return saveImages(folder, pictures)
    },
  })

function refuseContradictions({ times, count, auto, start, end }: Asked): void {
  // auto: false counts as not given, but any count makes it a choice. An empty times list still
  // clashes with either.
  const isChosen = count !== undefined || auto
  if (times && isChosen) {
    throw invalidInput("times names exact moments, and count or auto choose them for you. Pass one or the other.")
  }
  if (!isChosen && (start !== undefined || end !== undefined)) {
    throw invalidInput("start and end limit count or auto. Pass one of those too, or use times for exact moments.")
  }
}

async function momentsOf(asked: Asked, { file, duration }: OpenedMedia, signal: AbortSignal): Promise<number[]> {
  const { times, count, auto } = asked
  // An empty list is treated like none and gives the first frame.
  if (count === undefined && !auto)
    return (times?.length ? times : [0]).map((time, i) => insideFile(`times[${i}]`, time, duration))
  const [start, end] = clampedWindow(asked, duration)
  // Each moment opens its share of the window and the end is left out: 4 over 10 to 20 s gives 10,
  // 12.5, 15 and 17.5.
  if (!auto) return Array.from({ length: count! }, (_, i) => start + (i * (end - start)) / count!)
  const found = pickAutoFrames(await fingerprints(file, start, end, signal), count ?? AUTO.defaultMax)
  if (found.length > 0) return found
  throw new Failure("not-found", "No distinct moments were found in that span. Use count for an even spread instead.")
}

function insideFile(field: string, given: TimeInput, duration: number): number {
  const asked = readTime(field, given) ?? 0
  // In a 60 s file, -2 becomes 58, and -70 becomes -10 and is refused. Exactly 60 is let through;
  // momentOf then moves it back onto the last frame.
  const time = asked < 0 ? duration + asked : asked
  if (time >= 0 && time <= duration) return time
  throw invalidInput(
    `${field} (${round(asked)} s) falls outside the file, which lasts ${round(duration)} s. Use a time inside it, or a negative one to count back from the end.`,
  )
}

/** Of the frame that is on screen then; behind the last one there is none. */
function momentOf(given: number, { rate, duration }: OpenedMedia & { rate: number }): Moment {
  const fps = exactRate(rate).value
  // Index of the last frame, counted from 0: 10 s at 25 fps gives 249. The small subtraction keeps
  // a product such as 250.0000001 from adding a frame that doesn't exist.
  const last = Math.max(0, Math.ceil(duration * fps - 1e-6) - 1)
  const frame = Math.min(shownFrame(given, fps), last)
  // The time is held to the start of the last frame, 9.96 s in that example; earlier times stay as
  // given.
  return { time: Math.min(given, last / fps), label: timecode(frame / fps, fps) }
}

function fitToBudget({ width = 1920, height = 1080 }: Partial<Size>, budget: number): Size {
  // The root spreads the cut over both sides, so the shape stays: 1920x1080 at medium has a scale
  // of about 0.533 and becomes 1024x576. Capped at 1, so small footage is never enlarged and an
  // infinite budget changes nothing.
  const scale = Math.min(1, Math.sqrt(budget / (width * height)))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/**
 * Gives the pictures in the order of the moments, which pairs each with its label by index.
 * Without a size, no limit is passed on.
 */
async function frames(
  file: string,
  moments: readonly Moment[],
  size: Size | undefined,
  signal: AbortSignal,
): Promise<NamedImage[]> {
  const times = moments.map(({ time }) => time)
  const pngs = await grabFrames(file, times, { maxWidth: size?.width, maxHeight: size?.height, signal })
  return pngs.map((png, i) => {
    // One frame that can't be read fails the whole call, so no picture is silently left out.
    if (png instanceof Error) throw png
    return { timecode: moments[i]!.label, png }
  })
}

/** Frames are decoded no larger than they stand on the fullest sheet. */
async function sheets(
  worker: Worker,
  file: string,
  moments: readonly Moment[],
  frame: Size,
  perSheet: number | undefined,
  signal: AbortSignal,
): Promise<NamedImage[]> {
  const { cellWidth, cellHeight } = sheetPlan(Math.max(...splitSheets(moments.length, perSheet)), frame)
  // A cell may be larger than the frame was allowed to be; the smaller of the two is decoded.
  const cell = { width: Math.min(cellWidth, frame.width), height: Math.min(cellHeight, frame.height) }
  const images = (await frames(file, moments, cell, signal)).map(({ timecode, png }) => ({ label: timecode, png }))
  const composed = await worker.ask("sheets", { images, frame, perSheet }, signal)
  // from and to are positions in the list of moments, both included, hence the + 1 in the slice.
  return composed.map(({ png, from, to }) => {
    // Times may be asked for in any order, so a sheet of 8, 2 and 5 s is named from 2 to 8. The
    // slice is a copy, and sorting it leaves the moments as they were.
    const shown = moments.slice(from, to + 1).sort((a, b) => a.time - b.time)
    // The set drops a repeated label, so a sheet with one frame gets a single timecode and not the
    // same one twice.
    return { timecode: [...new Set([shown[0]!.label, shown.at(-1)!.label])].join("-"), png }
  })
}
