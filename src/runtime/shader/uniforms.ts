// The values of a shader's uniforms, from the paint's props to the bytes that the GPU reads.

import { invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { isColor, parseColor } from "../color"
import type { Props } from "../scene/node"
import type { UniformBinding, UniformField } from "./reflect"

export type UniformValues = Readonly<Record<string, unknown>>

const PREFIX = "uniforms."

/** The `uniforms` prop with what keyframe tracks make of single values, such as "uniforms.gain". */
export function uniformsOf(props: Readonly<Props>): UniformValues {
  const given = isRecord(props.uniforms) ? Object.entries(props.uniforms) : []
  // The dot in the prefix keeps the `uniforms` prop itself out of these.
  const driven = Object.entries(props)
    .filter(([name]) => name.startsWith(PREFIX))
    .map(([name, value]) => [name.slice(PREFIX.length), value] as const)
  // Where a name comes twice the later entry wins, so a track's 0.25 replaces a `gain` of 1 from
  // the prop.
  return Object.fromEntries([...given, ...driven])
}

/** One buffer for each binding. Throws a sentence for a missing, stray or wrong value. */
export function packUniforms(bindings: readonly UniformBinding[], values: UniformValues): ArrayBuffer[] {
  // Names from all buffers form one set: a name declared in two bindings takes the same value in
  // both.
  const declared = bindings.flatMap(({ fields }) => fields.map(({ name }) => name))
  const strays = Object.keys(values).filter((name) => !declared.includes(name))
  if (strays.length > 0) {
    const list = declared.length > 0 ? declared.join(", ") : "none in @group(1)"
    throw invalidInput(`The shader has no uniform named ${strays.map(quoted).join(", ")}; it declares ${list}.`)
  }
  // A new buffer is all zeros, so the padding between fields stays 0.
  return bindings.map(({ size, fields }) => {
    const bytes = new DataView(new ArrayBuffer(size))
    for (const field of fields) write(bytes, field, numbersOf(field, values[field.name]))
    return bytes.buffer
  })
}

function write(bytes: DataView, { offset, layout }: UniformField, numbers: readonly number[]): void {
  const { scalar, column, stride } = layout
  for (let i = 0; i < numbers.length; i++) {
    // Whole columns step by the stride, numbers within a column by 4 bytes. The fifth number of a
    // mat3x3f at offset 16 has i = 4 and lands at 16 + 1 * 16 + 1 * 4 = 36.
    const at = offset + Math.floor(i / column) * stride + (i % column) * 4
    if (scalar === "f32") bytes.setFloat32(at, numbers[i]!, true)
    else if (scalar === "i32") bytes.setInt32(at, numbers[i]!, true)
    else bytes.setUint32(at, numbers[i]!, true)
  }
}

/**
 * Gives exactly `count` numbers or throws, which keeps `write` inside the field's bytes.
 */
function numbersOf({ name, type, layout }: UniformField, value: unknown): readonly number[] {
  const { scalar, count } = layout
  if (value === undefined) {
    throw invalidInput(`The shader needs a value for the uniform "${name}"; add it to the uniforms prop.`)
  }
  // The "vec" test rules out a mat2x2f and an array of vec4f, which hold four or more f32 numbers
  // too.
  const takesColor = scalar === "f32" && count >= 3 && type.startsWith("vec")
  if (typeof value === "string") {
    if (!takesColor) throw invalidInput(`The uniform "${name}" is a ${type}, so it cannot take the colour "${value}".`)
    if (!isColor(value)) throw invalidInput(`The uniform "${name}" got "${value}", which is not a colour.`)
    const [red, green, blue] = parseColor(value)
    return [red / 255, green / 255, blue / 255, 1].slice(0, count)
  }
  const numbers = Array.isArray(value) ? value : [value]
  // `Number.isFinite` converts nothing, so null or a "1" in a list is refused along with NaN. A
  // scalar also takes a list of one number.
  if (numbers.length !== count || !numbers.every(Number.isFinite)) {
    const wanted = count === 1 ? "a finite number" : `${count} finite numbers`
    throw invalidInput(
      `The uniform "${name}" is a ${type}, so pass ${wanted}${takesColor ? " or a colour string" : ""}.`,
    )
  }
  return numbers
}

const quoted = (name: string) => `"${name}"`
