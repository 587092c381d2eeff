// Reads the drawn pictures of an export and turns them into what the encoder wants, while the page draws the next one.

import { type PixelFormat, PlanarFrames } from "../../../shared/export/planar"

export interface DrawnFrame {
  frame: VideoFrame
  format: PixelFormat
  /** Memory of an earlier answer: to fill fresh memory takes longer than all the rest. */
  spare?: Uint8Array<ArrayBuffer>
}

export type ReadFrame = Uint8Array<ArrayBuffer> | { error: string }

let turn = Promise.resolve()
let planar: PlanarFrames | undefined

self.onmessage = ({ data }: MessageEvent<DrawnFrame>) => {
  turn = turn.then(async () => {
    const bytes = await read(data)
      .catch((error: Error) => ({ error: error.message }))
      .finally(() => data.frame.close())
    postMessage(bytes satisfies ReadFrame, { transfer: "error" in bytes ? [] : [bytes.buffer] })
  })
}

async function read({ frame, format, spare }: DrawnFrame): Promise<Uint8Array<ArrayBuffer>> {
  const { codedWidth: width, codedHeight: height } = frame
  if (format === "yuv420p") {
    planar ??= new PlanarFrames(width, height)
    await frame.copyTo(planar.pixels, { format: "BGRA" })
    return planar.planar(spare)
  }
  const pixels = spare ?? new Uint8Array(width * height * 4)
  await frame.copyTo(pixels, { format: "RGBA" })
  return pixels
}
