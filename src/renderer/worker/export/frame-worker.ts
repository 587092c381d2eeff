// Reads drawn frames back, and turns them into what the encoder wants, while the page draws the next one.

import { type PixelFormat, planarBytes, toPlanar } from "../../../shared/export/planar"

export interface DrawnFrame {
  frame: VideoFrame
  format: PixelFormat
  /** Memory of an earlier answer: to fill fresh memory takes longer than all the rest. */
  spare?: Uint8Array<ArrayBuffer>
}

export type ReadFrame = Uint8Array<ArrayBuffer> | { error: string }

let turn = Promise.resolve()
let whole = new Uint32Array()

self.onmessage = ({ data }: MessageEvent<DrawnFrame>) => {
  turn = turn.then(async () => {
    const bytes = await read(data).catch((error: Error) => ({ error: error.message }))
    postMessage(bytes satisfies ReadFrame, { transfer: "error" in bytes ? [] : [bytes.buffer] })
  })
}

async function read({ frame, format, spare }: DrawnFrame): Promise<Uint8Array<ArrayBuffer>> {
  const { codedWidth: width, codedHeight: height } = frame
  try {
    if (format === "rgba") {
      const pixels = spare ?? new Uint8Array(width * height * 4)
      await frame.copyTo(pixels, { format: "RGBA" })
      return pixels
    }
    if (whole.length !== width * height) whole = new Uint32Array(width * height)
    await frame.copyTo(whole, { format: "RGBA" })
  } finally {
    frame.close()
  }
  const planar = spare ?? new Uint8Array(planarBytes(width, height))
  toPlanar(whole, width, height, planar)
  return planar
}
