import { fitted } from "../../../../../runtime/draw/body/picture"
import type { DrawnSize } from "../../../../../runtime/draw/drawn-box"
import type { SourceFile } from "../../sources"

/** How often a picture can be halved and still has a pixel for each one that it is drawn on. */
export function halvingsOf({ info }: Pick<SourceFile, "info">, box: DrawnSize, fit: unknown): number {
  const { width = 0, height = 0 } = info
  // One that isn't fitted is drawn as large as it is.
  if (!width || !height || !(box.width > 0) || !(box.height > 0) || fit === "none") return 0
  const drawn = fitted(width, height, box.width, box.height, fit)
  // One that is squeezed keeps the pixels of its longer side.
  const shrink = Math.max(drawn.width / width, drawn.height / height) * box.scale
  return shrink > 0 ? Math.max(0, Math.min(12, Math.floor(Math.log2(1 / shrink) + 1e-6))) : 0
}
