import { Failure } from "../../../shared/failure"
import { frameTime, parseTimeFromEnd, timecode } from "../../../shared/time"
import { drawExactly, frameOf, rateOf, settleCaptions, stopIfCanceled, withMount, workAreaOf } from "../exact-frame"
import { newPicture, type Picture, toPng } from "../picture"
import { composeSheets, GREY } from "../sheets/contact-sheet"

export interface CaptureOrder {
  projectId: string
  /** The scene's. */
  id: string
  /** Times from the work area's start, or back from its end. */
  times?: readonly (number | string)[]
  /** A picture for each time in place of sheets. */
  separate?: boolean
  perSheet?: number
  /** Values for the project's `@inspect` constants. */
  inspect?: Record<string, unknown>
}

export interface CapturedImage {
  /** "01s05f", or the first and the last one on a sheet: "01s-03s". */
  timecode: string
  png: Uint8Array
}

const SEPARATE_HEIGHT = 720
/** Pictures on sheets are drawn no smaller, so that they are sharp in their cells. */
const SHEET_HEIGHT = 1080

/** Draws a scene at the times asked for, exactly as an export would. */
export function capture(order: CaptureOrder, signal: AbortSignal): Promise<{ images: CapturedImage[] }> {
  const { projectId, id, separate, perSheet, inspect } = order
  if (perSheet !== undefined && separate) throw refusal("perSheet does not combine with separate")
  if (perSheet !== undefined && !(perSheet >= 1 && perSheet <= 12)) throw refusal("perSheet must be between 1 and 12")
  return withMount(
    projectId,
    async (mount) => {
      const scene = mount.scene(id)
      await settleCaptions(mount, scene, true)
      const [start, end] = workAreaOf(scene, mount.spans())
      const { width, height } = frameOf(scene)
      const fps = Math.round(rateOf(mount, scene, mount.spans()))
      const times = (order.times?.length ? order.times : [0]).map((time) => parseTimeFromEnd(time, end - start) ?? 0)
      const scale = (separate ? SEPARATE_HEIGHT : Math.max(height, SHEET_HEIGHT)) / height
      const pictures = new Map<number, Picture>()
      // Forwards, as an export goes, and each time once.
      for (const time of [...new Set(times)].sort((a, b) => a - b)) {
        stopIfCanceled(signal)
        const picture = newPicture(width * scale, height * scale)
        const backdrop = separate ? undefined : GREY
        await drawExactly(picture, mount, scene, frameTime(start + time, 0, fps), { scale, backdrop })
        pictures.set(time, picture)
      }
      const shots = times.map((time) => ({ time, label: timecode(time, fps), picture: pictures.get(time)! }))
      return { images: separate ? await pngs(shots) : await sheets(shots, perSheet) }
    },
    inspect,
  )
}

interface Shot {
  time: number
  label: string
  picture: Picture
}

function pngs(shots: readonly Shot[]): Promise<CapturedImage[]> {
  return Promise.all(shots.map(async ({ label, picture }) => ({ timecode: label, png: await toPng(picture) })))
}

async function sheets(shots: readonly Shot[], perSheet: number | undefined): Promise<CapturedImage[]> {
  const cells = shots.map(({ label, picture }) => ({
    label,
    draw: (sheet: Picture, width: number, height: number) => sheet.drawImage(picture.canvas, 0, 0, width, height),
  }))
  const composed = await composeSheets(cells, shots[0]!.picture.canvas, perSheet)
  return composed.map(({ png, from, to }) => {
    const shown = shots.slice(from, to + 1).sort((a, b) => a.time - b.time)
    return { timecode: [...new Set([shown[0]!.label, shown.at(-1)!.label])].join("-"), png }
  })
}

const refusal = (sentence: string) => new Failure("invalid-input", sentence)
