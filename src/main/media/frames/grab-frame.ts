import { basename } from "node:path"
import { Failure } from "../../../shared/failure"
import { ffmpeg } from "../ffmpeg"
import { framesAt, HOLD_LAST_FRAME, pictureAt } from "./picture-input"

export interface GrabOptions {
  /** The picture is made to fit inside, never enlarged. */
  maxWidth?: number
  maxHeight?: number
  /** The picture fills exactly this size; what stands out is cut off. */
  cover?: { width: number; height: number }
  signal?: AbortSignal
}

/** The frame on screen at a time of the file, as PNG; past the end the last one. */
export async function grabFrame(path: string, time: number, { signal, ...size }: GrabOptions = {}): Promise<Buffer> {
  const { args, filters, colours } = await pictureAt(path, time)
  const all = [HOLD_LAST_FRAME, ...filters, framesAt(1), ...scaling(size), ...colours].join(",")
  const output = ["-frames:v", "1", "-fps_mode", "passthrough", "-f", "image2pipe", "-c:v", "png", "pipe:1"]
  const png = await ffmpeg([...args, "-vf", all, ...output], { signal })
  if (png.length === 0) throw new Failure("failed", `No frame at ${time}s in ${basename(path)}`)
  return png
}

function scaling({ maxWidth, maxHeight, cover }: Omit<GrabOptions, "signal">): string[] {
  if (cover) {
    const { width, height } = cover
    return [`scale=${width}:${height}:force_original_aspect_ratio=increase:flags=area`, `crop=${width}:${height}`]
  }
  if (!maxWidth && !maxHeight) return []
  const limit = (side: "iw" | "ih", max?: number) => (max ? `'if(gt(${side},${max}),${max},-2)'` : "-2")
  return [`scale=${limit("iw", maxWidth)}:${limit("ih", maxHeight)}:force_original_aspect_ratio=decrease`]
}
