import { clamp } from "../../shared/numbers"

/** The parts of a JSON schema that say what a value looks like. */
export interface Shape {
  type?: string | string[]
  description?: string
  examples?: unknown[]
  enum?: unknown[]
  anyOf?: Shape[]
  items?: Shape | Shape[]
  minItems?: number
  properties?: Record<string, Shape>
  required?: string[]
  additionalProperties?: boolean | Shape
  minimum?: number
  maximum?: number
}

/** The record that a field takes, or a list of them. */
export const recordIn = ({ items, ...shape }: Shape): Shape => [items ?? shape].flat()[0]!

/** A value as a schema takes it, for who can't tell from a type: `[[3, 5]]`. A text has dots for what is free to choose. */
export function sampleOf(shape: Shape, place = 0): unknown {
  const { examples, enum: values, anyOf, items, minItems = 1, properties = {}, additionalProperties } = shape
  const [type] = [shape.type].flat()
  if (examples || values) return (examples ?? values)![0]
  if (anyOf) return sampleOf(anyOf[0]!, place)
  if (type === "boolean") return true
  if (type === "integer" || type === "number") return numberIn(shape, (type === "integer" ? 3 : 1.5) + 2 * place)
  if (type === "array") {
    const each = Array.isArray(items) ? items : new Array<Shape>(Math.max(1, minItems)).fill(items!)
    return each.map((item, i) => sampleOf(item, i))
  }
  if (type !== "object") return "…"
  if (typeof additionalProperties === "object") return { "…": sampleOf(additionalProperties) }
  const names = shape.required ?? Object.keys(properties).slice(0, 1)
  return Object.fromEntries(names.map((name) => [name, sampleOf(properties[name]!)]))
}

/** A share where it has to be one. */
const numberIn = ({ minimum = -Infinity, maximum = Infinity }: Shape, usual: number) =>
  minimum === 0 && maximum === 1 ? 0.5 : clamp(usual, minimum, maximum)
