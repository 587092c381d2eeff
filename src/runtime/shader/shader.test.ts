/*
 * Checks the way from a shader's source and the author's values to the bytes that the GPU reads.
 * Shader text goes through `reflectShader`, and the bindings that come back feed `packUniforms`,
 * so a wrong offset can show both in the field lists and in the packed numbers. Refusals are
 * compared by the sentence that they throw. The merging of keyframe values, the packed frame input
 * and the line shift of the prelude are checked on their own. Nothing here compiles a shader, so
 * no GPU is needed.
 */
import { expect, test } from "vitest"
import { authorLine, packInput } from "./prelude"
import { reflectShader } from "./reflect"
import { packUniforms, uniformsOf } from "./uniforms"

const MAIN = "@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f { return source(uv); }"
/**
 * The line break before the entry point matters: it ends a `//` comment in the last line given,
 * which would otherwise swallow `MAIN`.
 */
const reflect = (...lines: string[]) => reflectShader([...lines, MAIN].join("\n"))
/** A shader with one uniform, or a struct of several. */
const declaring = (members: string) =>
  reflect(`struct Params { ${members} }`, "@group(1) @binding(0) var<uniform> params: Params;")

test("uniforms are found by binding, and lie where the GPU looks for them", () => {
  const bindings = reflect(
    "// @group(1) @binding(9) var<uniform> commented: f32;",
    "/* /* inner */ @group(9) @binding(9) var<uniform> still_commented: f32; */",
    "struct Params { gain: f32, tint: vec3<f32>, last: f32, }",
    "struct Unused { @location(3) uv: vec2f }",
    "@group(1) @binding(1) var<uniform> params: Params;",
    "@binding(0) @group(1) var<uniform> key: vec3f;",
  )
  const places = bindings.map(({ binding, size, fields }) => [
    binding,
    size,
    Object.fromEntries(fields.map(({ name, offset }) => [name, offset])),
  ])
  // Bindings come back sorted, so `key` leads although it is declared last. In the struct, `gain`
  // ends at 4, `tint` moves up to 16, and `last` fits right behind its 12 bytes, at 28. A lone
  // vec3f takes 12 bytes, rounded up to a buffer of 16.
  expect(places).toEqual([
    [0, 16, { key: 0 }],
    [1, 32, { gain: 0, tint: 16, last: 28 }],
  ])
  const [mixed] = declaring(
    "tint: vec3f, gain: f32, steps: i32, grade: mat3x3f, spin: vec2u, lights: array<vec4<f32>, 2u>",
  )
  // `steps` ends at 20, so the matrix moves up to 32 and takes three columns of 16 bytes. `spin`
  // then lies from 80 to 88, and the array moves up to 96 and ends at 128.
  expect(mixed!.fields.map(({ offset }) => offset)).toEqual([0, 12, 16, 32, 80, 96])
  expect(mixed!.size).toBe(128)
  expect(reflect("@diagnostic(off, derivative_uniformity)", "// enable this later")).toEqual([])
})

const SUPPORTED =
  "; a shaderPaint uniform must be f32, i32, u32, a vector of those, a square f32 matrix, or an array of vec4f, with no attributes."

test.each([
  [undefined, "A <shaderPaint> needs a wgsl prop holding its WGSL source."],
  [" \n", "A <shaderPaint> needs a wgsl prop holding its WGSL source."],
  ["fn main() {}", "The shader has no fragment entry point: declare `@fragment fn main("],
  [`enable f16;\n${MAIN}`, "A shader cannot use the `enable` directive, because Pelmor's declarations come first."],
  [
    `/* a */ // b\n@group(0) @binding(3) var<uniform> a: f32;${MAIN}`,
    'The shader declares "a" in bind group 0, which Pelmor reserves for the frame; move it to @group(1).',
  ],
  [
    `@group(2) @binding(0) var<uniform> a: f32;${MAIN}`,
    'The shader declares "a" in bind group 2; uniforms belong in @group(1).',
  ],
  [
    `@group(1) @binding(0) var tex: texture_2d<f32>;${MAIN}`,
    'The shader declares "tex" without var<uniform>; bind group 1 holds only uniforms.',
  ],
  [
    `struct P { @size(32) a: f32 } @group(1) @binding(0) var<uniform> p: P;${MAIN}`,
    `The uniform "a" is declared as @size(32) f32${SUPPORTED}`,
  ],
  [
    `@group(1) @binding(0) var<uniform> a: array<f32, 4>;${MAIN}`,
    `The uniform "a" is declared as array<f32, 4>${SUPPORTED}`,
  ],
  [
    `struct P { f32 } @group(1) @binding(0) var<uniform> p: P;${MAIN}`,
    'Cannot read the struct member "f32" in this shader.',
  ],
])("%s is refused", (source, sentence) => {
  // A string given to `toThrow` has to be just a part of the message, so a row may stop short of
  // the sentence's end.
  expect(() => reflectShader(source)).toThrow(sentence)
})

const floats = (buffer: ArrayBuffer) => [...new Float32Array(buffer)]

test("values are packed column by column, colours as shares", () => {
  const [buffer] = packUniforms(declaring("tint: vec3f, gain: f32, grade: mat3x3f, back: vec4f"), {
    tint: "#FF0080",
    gain: 2,
    grade: [1, 2, 3, 4, 5, 6, 7, 8, 9],
    back: "#000000",
  })
  // `tint` and `gain` share the first 16 bytes. Each matrix column leaves its fourth float at 0,
  // and the black colour gets an alpha of 1. The share 128 / 255 is rounded to 32 bits, as the
  // buffer holds it.
  expect(floats(buffer!)).toEqual([1, 0, Math.fround(128 / 255), 2, 1, 2, 3, 0, 4, 5, 6, 0, 7, 8, 9, 0, 0, 0, 0, 1])
  // -1.9 loses its fraction, and 2 ** 32 + 5 wraps around to 5. `seeds` aligns to 8 bytes, so it
  // is read at places 2 and 3; place 1 is padding.
  const whole = packUniforms(declaring("steps: i32, seeds: vec2u"), { steps: -1.9, seeds: [2 ** 32 + 5, 7] })[0]!
  expect([new Int32Array(whole)[0], ...new Uint32Array(whole).slice(2, 4)]).toEqual([-1, 5, 7])
  expect(packUniforms(reflect(), {})).toEqual([])
})

test.each([
  [{ a: 1 }, 'The shader needs a value for the uniform "v"; add it to the uniforms prop.'],
  [{ a: 1, v: [1, 2], b: 1 }, 'The shader has no uniform named "b"; it declares a, v.'],
  [{ a: 1, v: 1 }, 'The uniform "v" is a vec2f, so pass 2 finite numbers.'],
  [{ a: Number.NaN, v: [1, 2] }, 'The uniform "a" is a f32, so pass a finite number.'],
  [{ a: 1, v: "#fff" }, 'The uniform "v" is a vec2f, so it cannot take the colour "#fff".'],
])("%j is refused", (values, sentence) => {
  expect(() => packUniforms(declaring("a: f32, v: vec2f"), values)).toThrow(sentence)
})

test("a colour must be one, and a shader without uniforms takes none", () => {
  const tinted = declaring("tint: vec3<f32>")
  expect(() => packUniforms(tinted, { tint: "#12345" })).toThrow(
    'The uniform "tint" got "#12345", which is not a colour.',
  )
  expect(() => packUniforms(tinted, { tint: [1] })).toThrow(
    'The uniform "tint" is a vec3<f32>, so pass 3 finite numbers or a colour string.',
  )
  expect(() => packUniforms([], { a: 1, b: 2 })).toThrow(
    'The shader has no uniform named "a", "b"; it declares none in @group(1).',
  )
})

test("a keyframe track drives one uniform over the prop", () => {
  expect(uniformsOf({ uniforms: { gain: 1, tint: "#fff" }, "uniforms.gain": 0.25 })).toEqual({
    gain: 0.25,
    tint: "#fff",
  })
  expect(uniformsOf({})).toEqual({})
})

test("a shader hears of its frame, and its author of the line in their own source", () => {
  const input = { width: 640, height: 360, time: 1, sourceTime: 11, duration: 4 }
  expect(floats(packInput(input))).toEqual([640, 360, 1, 11, 4, 0.25])
  expect(floats(packInput({ ...input, duration: 0 })).at(-1)).toBe(0)
  expect(authorLine(11)).toBe(1)
})
