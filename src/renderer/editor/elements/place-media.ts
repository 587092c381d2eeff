import type { Rect, Size } from "../../../runtime/draw/box"
import { type AssetKind, STILL_SECONDS } from "../../../shared/media/assets"
import type { Asset } from "../../../shared/media/library"
import { clamp } from "../../../shared/numbers"
import { EDGE, snapToFrame } from "../../../shared/time"

// Where a file comes to stand when it is dropped into a scene, and what plays it there.

/** The element that plays a file of this kind; a sequence of frames is one picture. */
export function assetTag(kind: AssetKind): "video" | "audio" | "image" | "lottie" | "captions" {
  if (kind === "image" || kind === "sequence") return "image"
  if (kind === "transcript") return "captions"
  return kind === "audio" || kind === "lottie" ? kind : "video"
}

/**
 * The place of a new picture. It keeps its shape: a small still its size too, around the point where it was dropped;
 * anything else fills the frame as far as it can.
 */
export function placeMedia(
  frame: Size,
  kind: AssetKind,
  { width = 0, height = 0 }: Partial<Size> = {},
  at: { x: number; y: number } = { x: frame.width / 2, y: frame.height / 2 },
): Rect {
  if (!(width > 0 && height > 0)) return { x: 0, y: 0, width: frame.width, height: frame.height }
  const isStill = kind === "image" || kind === "lottie"
  if (isStill && width <= frame.width && height <= frame.height) {
    const x = clamp(at.x, width / 2, frame.width - width / 2)
    const y = clamp(at.y, height / 2, frame.height - height / 2)
    return {
      x: Math.round(x - width / 2),
      y: Math.round(y - height / 2),
      width: Math.round(width),
      height: Math.round(height),
    }
  }
  const scale = Math.min(frame.width / width, frame.height / height)
  const fitted = { width: Math.round(width * scale), height: Math.round(height * scale) }
  return {
    x: Math.round((frame.width - fitted.width) / 2),
    y: Math.round((frame.height - fitted.height) / 2),
    ...fitted,
  }
}

/** What lies at the frame's corner needs no words in the source. */
export const boxProps = ({ x, y, width, height }: Rect) => ({
  ...(x !== 0 && { x }),
  ...(y !== 0 && { y }),
  ...{ width, height },
})

/** Lines files up from a time on, each on the frame where the one before it ends. */
export function inARow<File extends Pick<Asset, "probed">>(
  files: readonly File[],
  at: number,
  fps: number,
): { file: File; start: number }[] {
  let start = at
  return files.map((file) => {
    const placed = { file, start }
    // Of a file that ends halfway between two frames, the second one counts: it lies over no part of the next one.
    start = snapToFrame(start + (file.probed?.duration || STILL_SECONDS) + EDGE, fps)
    return placed
  })
}
