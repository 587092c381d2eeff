import type { Size } from "../../../../runtime/draw/box"
import type { Pixels } from "./pixels/pixels"

export interface FrameRequest {
  /** Seconds of the film. */
  time: number
  /** How many frames a second of the film are asked for when one follows the other; nothing when it stands alone. */
  fps?: number
  /** How often the picture is halved, as it is drawn that small. */
  halvings: number
  /** The values of the `<colorGrade>` that it goes through first, as JSON, where the processor does that. */
  grade?: string
  /** Nothing else is in the picture that it is read for. If it has this size it need not be drawn. */
  alone?: Size
}

/** One that the page shows already comes without its pixels. */
export interface Frame {
  name: string
  pixels?: Pixels
  isOpaque?: boolean
  /** In place of the pixels, for a picture that it is `alone` in: that picture as encoders take it. */
  planes?: Uint8Array<ArrayBuffer>
  graded?: { grade: string; data: Pixels["data"] }
}

/** The frame of the answer before. */
export const LAST_ANSWER = 0

/** What spares a reader work, or the page. */
export interface PageState {
  /** The name of the frame that the page will show when the answer comes. */
  shown?: string | typeof LAST_ANSWER
  /** Memory of earlier frames: to fill fresh memory takes longer than to decode. */
  spares: Pixels["data"][]
}
