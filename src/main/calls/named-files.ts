// The files and folders that a call names. The field that takes one says what is done there:
//
//   input: { path: reads(z.string().describe("…")), output: writes(z.string().optional()) }
//
// The frame of all tools goes by that when an agent of the app's own calls: no tool has to think of it.

import { z } from "zod"
import { isRecord } from "../../shared/is-record"

/** A write includes reading. */
export type Access = "read" | "write"

export interface NamedFile {
  /** As the agent wrote it: a path, or the name of a file in a library. */
  name: string
  access: Access
}

const declared = z.registry<{ access: Access }>()

/** A field for a file or folder, or for several, that the tool reads. */
export const reads = <Field extends z.ZodType>(field: Field): Field => marked(field, "read")

/** The same for what the tool makes or changes. */
export const writes = <Field extends z.ZodType>(field: Field): Field => marked(field, "write")

function marked<Field extends z.ZodType>(field: Field, access: Access): Field {
  declared.add(field, { access })
  return field
}

/** All that the arguments name, however deep. */
export function namedFiles(input: z.ZodRawShape, args: unknown): NamedFile[] {
  return Object.entries(input).flatMap(([name, field]) => inField(field, fieldOf(args, name)))
}

/** The arguments with each file and folder that they name under another name. */
export function renamedFiles<Args extends Record<string, unknown>>(
  input: z.ZodRawShape,
  args: Args,
  rename: (name: string) => string,
): Args {
  const names = new Map(namedFiles(input, args).map(({ name }) => [name, rename(name)]))
  const inValue = (value: unknown): unknown => {
    if (typeof value === "string") return names.get(value) ?? value
    if (Array.isArray(value)) return value.map(inValue)
    return isRecord(value) ? inFields(value) : value
  }
  const inFields = (fields: Record<string, unknown>) =>
    Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, inValue(value)]))
  const isOther = [...names].some(([name, next]) => name !== next)
  return isOther ? (inFields(args) as Args) : args
}

/** Each field that takes text, with the way to it, and what it says of files. */
export function textFields(input: z.ZodRawShape): { field: string; description: string; access?: Access }[] {
  const found: ReturnType<typeof textFields> = []
  for (const [name, schema] of Object.entries(input)) look(schema, name, {})
  return found

  function look(schema: z.core.$ZodType, field: string, around: { description?: string; access?: Access }): void {
    const { description = around.description } = schema as z.ZodType
    const said = { description, access: declared.get(schema)?.access ?? around.access }
    if (schema._zod.def.type === "string") found.push({ field, ...said, description: description ?? "" })
    for (const { name, part } of partsOf(schema)) look(part, name ? `${field}.${name}` : field, said)
  }
}

function inField(field: z.core.$ZodType, value: unknown): NamedFile[] {
  if (value === undefined || value === null) return []
  const access = declared.get(field)?.access
  if (access) return [value].flat().flatMap((name) => (typeof name === "string" && name ? [{ name, access }] : []))
  return partsOf(field).flatMap(({ part, valuesIn }) => valuesIn(value).flatMap((one) => inField(part, one)))
}

const fieldOf = (value: unknown, name: string | number) => (Object(value) as Record<string, unknown>)[name]

interface Part {
  /** That of an object's field. */
  name?: string
  part: z.core.$ZodType
  /** What a value of the whole has for this part. */
  valuesIn(value: unknown): unknown[]
}

function partsOf(schema: z.core.$ZodType): Part[] {
  const { def } = (schema as z.core.$ZodTypes)._zod
  const itself = (part: z.core.$ZodType): Part => ({ part, valuesIn: (value) => [value] })
  switch (def.type) {
    case "object":
      return Object.entries(def.shape).map(([name, part]) => ({
        ...{ name, part },
        valuesIn: (value) => [fieldOf(value, name)],
      }))
    case "tuple":
      return def.items.map((part, index) => ({ part, valuesIn: (value) => [fieldOf(value, index)] }))
    case "array":
      return [{ part: def.element, valuesIn: (value) => [value].flat() }]
    case "record":
      return [{ part: def.valueType, valuesIn: (value) => Object.values(Object(value)) }]
    case "union":
      return def.options.map(itself)
    case "optional":
    case "nullable":
    case "default":
      return [itself(def.innerType)]
    default:
      return []
  }
}
