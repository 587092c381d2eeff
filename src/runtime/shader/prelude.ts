// What stands in front of every shader: the facts of the frame, the pixels beneath, and one triangle over them all.

import { clamp } from "../../shared/numbers"

/** A shader's first line comes right behind this. */
export const SHADER_PRELUDE = `\
struct PelmorInput { size: vec2f, time: f32, sourceTime: f32, duration: f32, progress: f32 }
@group(0) @binding(0) var<uniform> pelmor: PelmorInput;
@group(0) @binding(1) var pelmorSource: texture_2d<f32>;
@group(0) @binding(2) var pelmorSampler: sampler;
fn source(uv: vec2f) -> vec4f { return textureSampleLevel(pelmorSource, pelmorSampler, uv, 0.0); }
struct PelmorVertex { @builtin(position) position: vec4f, @location(0) uv: vec2f }
@vertex fn pelmorVertex(@builtin(vertex_index) index: u32) -> PelmorVertex {
  let p = 2.0 * vec2f(f32(index & 1u), f32(index >> 1u));
  return PelmorVertex(vec4f(2.0 * p.x - 1.0, 2.0 * p.y - 1.0, 0.0, 1.0), vec2f(p.x, 1.0 - p.y));
}
`

export const VERTEX_ENTRY = "pelmorVertex"
export const FRAGMENT_ENTRY = "main"

const PRELUDE_LINES = SHADER_PRELUDE.split("\n").length - 1

/** The line of the author's source that the compiler counts as `line`; 0 or less is in the prelude. */
export function authorLine(line: number): number {
  return line - PRELUDE_LINES
}

/** What a shader is told about the frame that it runs on. */
export interface ShaderInput {
  /** Size of the pixels beneath, in device pixels. */
  width: number
  height: number
  /** Seconds since the paint's holder started. */
  time: number
  /** Seconds on the holder's source clock, the one that keyframes use. */
  sourceTime: number
  /** The holder's length in seconds. */
  duration: number
}

/** Size of `PelmorInput`. */
export const INPUT_BYTES = 24

export function packInput({ width, height, time, sourceTime, duration }: ShaderInput): ArrayBuffer {
  const progress = duration > 0 ? clamp(time / duration, 0, 1) : 0
  const bytes = new DataView(new ArrayBuffer(INPUT_BYTES))
  for (const [i, value] of [width, height, time, sourceTime, duration, progress].entries()) {
    bytes.setFloat32(4 * i, value, true)
  }
  return bytes.buffer
}
