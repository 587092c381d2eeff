import { frameSize } from "../../../runtime/scene/frame-size"
import { invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { sheetPlan, splitSheets } from "../../../shared/sheet"
import { EDGE, parseTimeFromEnd, snapToFrame, timecode } from "../../../shared/time"
import type { CapturedImage, CaptureOrder } from "../../../shared/worker/pictures"
import { drawExactly, lengthOf, rateOf, settleCaptions, stopIfCanceled, withMount, workAreaOf } from "../exact-frame"
import { newPicture, scaledTo, toPng } from "../picture"
import { composeSheets, GREY } from "../sheets/contact-sheet"

const SEPARATE_HEIGHT = 720
/** Pictures on sheets are drawn no smaller, so that they are sharp in their cells. */
const SHEET_HEIGHT = 1080

/** Draws a scene at the times asked for, exactly as an export would. */
export function capture(order: CaptureOrder, signal: AbortSignal): Promise<{ images: CapturedImage[] }> {
  const { id, separate, perSheet, inspect } = order
  if (perSheet !== undefined && separate) throw invalidInput("perSheet does not combine with separate")
  if (perSheet !== undefined && !(perSheet >= 1 && perSheet <= 12))
    throw invalidInput("perSheet must be between 1 and 12")
  return withMount(
    order,
    async (mount) => {
      const scene = mount.scene(id)
      await settleCaptions(mount, scene, Infinity)
      const [start, end] = workAreaOf(scene, mount.spans())
      const { width, height } = frameSize(scene)
      const fps = rateOf(mount, scene, mount.spans())
      const length = lengthOf(scene, mount.spans())
      const times = (order.times?.length ? order.times : [0]).map((time, i) =>
        momentAt(parseTimeFromEnd(time, end - start) ?? 0, i, start, length, fps),
      )
      const scale = (separate ? SEPARATE_HEIGHT : Math.max(height, SHEET_HEIGHT)) / height
      const picture = newPicture(width * scale, height * scale)
      const draw: Draw = async (time) => {
        stopIfCanceled(signal)
        const backdrop = separate ? undefined : GREY
        await drawExactly(picture, mount, scene, snapToFrame(start + time, fps), { scale, backdrop })
        return picture
      }
      return {
        images: separate
          ? await separatePictures(times, fps, draw)
          : await contactSheets(times, fps, draw, picture.canvas, perSheet),
      }
    },
    { inspect },
  )
}

/**
 * The moment that a time asked for means, both from the work area's start. Nothing shows from the scene's end on, and a
 * black picture would look like a fault of the film: its end is its last frame, and there is nothing behind it.
 */
function momentAt(time: number, i: number, start: number, length: number, fps: number): number {
  const left = length - start
  if (time > left + EDGE) {
    const place = start > 0 ? `ends ${round(left)} s after the start of its work area` : `lasts ${round(length)} s`
    throw invalidInput(
      `times[${i}] (${round(time)} s) is behind the end of the scene, which ${place}. Use an earlier time, or a negative one to count back from the end.`,
    )
  }
  return time < left - EDGE ? time : Math.max(0, (Math.ceil(left * fps - EDGE) - 1) / fps)
}

/** Gives the one picture that all times are drawn on. */
type Draw = (time: number) => Promise<CanvasRenderingContext2D>

async function separatePictures(times: readonly number[], fps: number, draw: Draw): Promise<CapturedImage[]> {
  const pngs = await atEach(times, draw, toPng)
  return pngs.map((png, i) => ({ timecode: timecode(times[i]!, fps), png }))
}

async function contactSheets(
  times: readonly number[],
  fps: number,
  draw: Draw,
  frame: { width: number; height: number },
  perSheet?: number,
): Promise<CapturedImage[]> {
  // No larger than on the sheet with the fewest cells: many whole pictures would not fit into memory.
  const { cellWidth, cellHeight } = sheetPlan(Math.min(...splitSheets(times.length, perSheet)), frame)
  const shots = await atEach(times, draw, (picture) => scaledTo(picture, cellWidth, cellHeight))
  const cells = shots.map(({ canvas }, i) => ({ label: timecode(times[i]!, fps), image: canvas }))
  const sheets = await composeSheets(cells, frame, perSheet)
  return sheets.map(({ png, from, to }) => ({ timecode: spanOf(times.slice(from, to + 1), fps), png }))
}

/** Draws each time once, forwards as an export goes, and gives what is kept of its picture for each time asked for. */
async function atEach<Kept>(
  times: readonly number[],
  draw: Draw,
  keep: (picture: CanvasRenderingContext2D) => Kept | Promise<Kept>,
): Promise<Kept[]> {
  const kept = new Map<number, Kept>()
  for (const time of [...new Set(times)].sort((a, b) => a - b)) kept.set(time, await keep(await draw(time)))
  return times.map((time) => kept.get(time)!)
}

/** "01s-03s", from the earliest to the latest. */
function spanOf(times: readonly number[], fps: number): string {
  const ends = [Math.min(...times), Math.max(...times)].map((time) => timecode(time, fps))
  return [...new Set(ends)].join("-")
}
