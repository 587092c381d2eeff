// The paints that run on the GPU, over the pixels that their holder has drawn so far.

import { GRADE_WGSL } from "../grade/pass"
import type { Props } from "../scene/node"

export const GPU_PAINT_TAGS: ReadonlySet<string> = new Set(["shaderPaint", "colorGrade"])

/** The source that a GPU paint runs; whatever the author wrote, for a paint of their own. */
export function wgslOf(tag: string, props: Readonly<Props>): unknown {
  return tag === "colorGrade" ? GRADE_WGSL : props.wgsl
}
