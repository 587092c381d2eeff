// Reads from a shader's source which uniforms it wants, so that authors give them by name.

import { invalidInput } from "../../shared/failure"
import { type Layout, layoutOf } from "./layout"

/** One buffer of a shader. */
export interface UniformBinding {
  binding: number
  /** In bytes. */
  size: number
  fields: UniformField[]
}

export interface UniformField {
  name: string
  /** As it is declared, without blanks. */
  type: string
  /** In bytes from the start of the buffer. */
  offset: number
  layout: Layout
}

export const NO_SOURCE = "A <shaderPaint> needs a wgsl prop holding its WGSL source."

const NAME = String.raw`[\p{XIDS}_]\p{XIDC}*`
const ENTRY = /@fragment\s+fn\s+main\s*\(/
const DIRECTIVE = /^\s*(enable|requires|diagnostic)\b/m
const STRUCT = new RegExp(String.raw`\bstruct\s+(${NAME})\s*\{([^}]*)\}`, "gu")
const MEMBER = new RegExp(String.raw`^(@[^]*\s)?(${NAME})\s*:([^]+)$`, "u")
/** Its attributes, its address space, its name and its type. */
const VARIABLE = new RegExp(String.raw`((?:@\w+\s*\([^)]*\)\s*)+)var\b\s*(?:<([^>]*)>)?\s*(${NAME})\s*:([^;=]+)`, "gu")
const SUPPORTED = "f32, i32, u32, a vector of those, a square f32 matrix, or an array of vec4f"

/** The uniforms that a shader paint's source declares, by binding. Throws a sentence for a source that can't run. */
export function reflectShader(wgsl: unknown): UniformBinding[] {
  if (typeof wgsl !== "string" || !wgsl.trim()) {
    throw invalidInput(NO_SOURCE)
  }
  const source = withoutComments(wgsl)
  if (!ENTRY.test(source)) {
    throw invalidInput(
      "The shader has no fragment entry point: declare `@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f`.",
    )
  }
  const [, directive] = DIRECTIVE.exec(source) ?? []
  if (directive) {
    throw invalidInput(
      `A shader cannot use the \`${directive}\` directive, because Pelmor's declarations come first. For diagnostics, put @diagnostic on the function.`,
    )
  }
  const structs = new Map(Array.from(source.matchAll(STRUCT), ([, name, members]) => [name, members!]))
  const bindings: UniformBinding[] = []
  for (const [, attributes = "", space, name = "", type = ""] of source.matchAll(VARIABLE)) {
    const group = attribute(attributes, "group")
    const binding = attribute(attributes, "binding")
    if (group === undefined || binding === undefined) continue
    checkPlace(name, group, space)
    const members = structs.get(type.trim())
    bindings.push({
      binding: Number.parseInt(binding, 10),
      ...(members ? laidOut(members) : laidOut(`${name}:${type}`)),
    })
  }
  return bindings.sort((a, b) => a.binding - b.binding)
}

function checkPlace(name: string, group: string, space: string | undefined): void {
  const number = Number.parseInt(group, 10)
  if (number === 0) {
    throw invalidInput(
      `The shader declares "${name}" in bind group 0, which Pelmor reserves for the frame; move it to @group(1).`,
    )
  }
  if (number !== 1) {
    throw invalidInput(`The shader declares "${name}" in bind group ${group}; uniforms belong in @group(1).`)
  }
  if (space?.trim() !== "uniform") {
    throw invalidInput(`The shader declares "${name}" without var<uniform>; bind group 1 holds only uniforms.`)
  }
}

function laidOut(members: string): Omit<UniformBinding, "binding"> {
  const fields: UniformField[] = []
  let end = 0
  let align = 16
  // Commas between angle brackets belong to a type.
  for (const piece of members.split(/,(?![^<]*>)/)) {
    if (!piece.trim()) continue
    const [, attributes = "", name, declared] = MEMBER.exec(piece.trim()) ?? []
    if (!name || !declared) throw invalidInput(`Cannot read the struct member "${piece.trim()}" in this shader.`)
    // Attributes would move the member: they stay with its type, which then is none that a uniform may have.
    const written = `${attributes}${declared.trim()}`
    const type = written.replace(/\s/g, "")
    const layout = layoutOf(type)
    if (!layout) {
      throw invalidInput(
        `The uniform "${name}" is declared as ${written}; a shaderPaint uniform must be ${SUPPORTED}, with no attributes.`,
      )
    }
    const offset = roundUp(end, layout.align)
    fields.push({ name, type, offset, layout })
    end = offset + layout.size
    align = Math.max(align, layout.align)
  }
  return { size: roundUp(Math.max(end, 4), align), fields }
}

const roundUp = (value: number, step: number) => Math.ceil(value / step) * step

function attribute(attributes: string, name: string): string | undefined {
  return new RegExp(String.raw`@${name}\s*\(([^)]*)\)`).exec(attributes)?.[1]?.trim()
}

/** Comments in blocks nest, which no pattern can follow. */
function withoutComments(source: string): string {
  let text = ""
  let depth = 0
  for (let at = 0; at < source.length; at++) {
    const mark = source.slice(at, at + 2)
    if (mark === "/*" || (mark === "*/" && depth > 0)) {
      depth += mark === "/*" ? 1 : -1
      text += " "
      at++
    } else if (depth > 0) continue
    else if (mark === "//") {
      while (at + 1 < source.length && !"\r\n".includes(source.charAt(at + 1))) at++
    } else text += source.charAt(at)
  }
  return text
}
