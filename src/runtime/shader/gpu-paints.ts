// The paints that run on the GPU, over the pixels that their holder has drawn so far.

import { GRADE_WGSL } from "../grade/pass"
import { gradeUniforms } from "../grade/uniforms"
import type { Props } from "../scene/node"
import { type UniformValues, uniformsOf } from "./uniforms"

export const GPU_PAINT_TAGS: ReadonlySet<string> = new Set(["shaderPaint", "colorGrade"])

/** The source that a GPU paint runs; whatever the author wrote, for a paint of their own. */
export function wgslOf(tag: string, props: Readonly<Props>): unknown {
  return tag === "colorGrade" ? GRADE_WGSL : props.wgsl
}

/**
 * The uniforms that a GPU paint runs with. `props` have its keyframe tracks applied, and `pxScale` is device pixels for
 * one pixel of the holder's box.
 */
export function gpuUniforms(tag: string, props: Readonly<Props>, pxScale = 1): UniformValues {
  return tag === "colorGrade" ? gradeUniforms(props, pxScale) : uniformsOf(props)
}
