// Values cross between a page and the main process as structured copies. Most of a value is what JSON holds at full
// speed; any other kind leaves a mark in its place, and the bytes of arrays travel beside the text.

export interface Copy {
  text: string
  arrays: Uint8Array[]
}

type Mark = { $: [kind: string, content?: unknown] }

/** JSON would escape a longer text and carry it on the socket, which takes several times as long. */
const LONG_TEXT = 64 << 10

/** Takes a copy as the value is now; its arrays still are the value's own memory. Cycles have no copy. */
export function copyOut(value: unknown): Copy {
  const arrays: Uint8Array[] = []
  const plain = toPlain(value, arrays)
  // The first letter spares the reader a walk through a value that JSON alone can hold.
  return { text: (plain === value ? "=" : "$") + JSON.stringify(plain), arrays }
}

/** Builds the value; each array must have its memory to itself. */
export function copyIn({ text, arrays }: Copy): unknown {
  const plain = JSON.parse(text.slice(1))
  return text[0] === "=" ? plain : fromPlain(plain, arrays)
}

/** Gives the value itself where nothing in it needs a mark. */
function toPlain(value: unknown, arrays: Uint8Array[]): unknown {
  switch (typeof value) {
    case "string":
      return value.length >= LONG_TEXT && value.isWellFormed() ? markText(value, arrays) : value
    case "boolean":
      return value
    case "number":
      return Number.isFinite(value) ? value : mark("number", String(value))
    case "object":
      if (value === null) return null
      return Array.isArray(value) ? plainList(value, arrays) : plainObject(value, arrays)
    case "undefined":
      return mark("undefined")
    case "bigint":
      return mark("bigint", String(value))
    default:
      throw new TypeError(`A ${typeof value} can't be sent between a page and the main process.`)
  }
}

function plainList(list: unknown[], arrays: Uint8Array[]): unknown[] {
  let plain = list
  for (let i = 0; i < list.length; i++) {
    const item = toPlain(list[i], arrays)
    if (item === list[i]) continue
    if (plain === list) plain = list.slice()
    plain[i] = item
  }
  return plain
}

function plainObject(object: object, arrays: Uint8Array[]): unknown {
  const prototype = Object.getPrototypeOf(object)
  if (prototype !== Object.prototype && prototype !== null) {
    const marked = markSpecial(object, arrays)
    if (marked) return marked
  }
  return plainFields(object as Record<string, unknown>, arrays)
}

function plainFields(fields: Record<string, unknown>, arrays: Uint8Array[]): unknown {
  let plain = fields
  for (const key in fields) {
    const value = fields[key]
    const item = toPlain(value, arrays)
    if (item === value) continue
    if (plain === fields) plain = { ...fields }
    plain[key] = item
  }
  return "$" in fields ? mark("fields", Object.entries(plain)) : plain
}

function markSpecial(object: object, arrays: Uint8Array[]): Mark | undefined {
  if (ArrayBuffer.isView(object)) {
    arrays.push(new Uint8Array(object.buffer, object.byteOffset, object.byteLength))
    return mark((object as Uint8Array)[Symbol.toStringTag], arrays.length - 1)
  }
  if (object instanceof ArrayBuffer) {
    arrays.push(new Uint8Array(object))
    return mark("ArrayBuffer", arrays.length - 1)
  }
  if (object instanceof Date) return mark("Date", object.getTime())
  if (object instanceof Map) return mark("Map", toPlain([...object], arrays))
  if (object instanceof Set) return mark("Set", toPlain([...object], arrays))
  if (object instanceof Error) return mark("Error", toPlain(errorFields(object), arrays))
  // The page's own objects (files, elements, promises) would arrive empty.
  if (Symbol.toStringTag in object) {
    throw new TypeError(`A ${object[Symbol.toStringTag]} can't be sent between a page and the main process.`)
  }
}

function markText(text: string, arrays: Uint8Array[]): Mark {
  return mark("text", arrays.push(new TextEncoder().encode(text)) - 1)
}

function mark(kind: string, content?: unknown): Mark {
  return { $: content === undefined ? [kind] : [kind, content] }
}

function fromPlain(plain: unknown, arrays: Uint8Array[]): unknown {
  if (typeof plain !== "object" || plain === null) return plain
  if (Array.isArray(plain)) {
    for (let i = 0; i < plain.length; i++) if (typeof plain[i] === "object") plain[i] = fromPlain(plain[i], arrays)
    return plain
  }
  if ("$" in plain) return unmark(plain as Mark, arrays)
  const fields = plain as Record<string, unknown>
  for (const key in fields) {
    const value = fields[key]
    if (typeof value === "object") fields[key] = fromPlain(value, arrays)
  }
  return fields
}

function unmark({ $: [kind, content] }: Mark, arrays: Uint8Array[]): unknown {
  switch (kind) {
    case "undefined":
      return undefined
    case "number":
      return Number(content)
    case "bigint":
      return BigInt(content as string)
    case "text":
      return new TextDecoder("utf-8", { ignoreBOM: true }).decode(arrays[content as number])
    case "fields":
      return Object.fromEntries((content as [string, unknown][]).map(([key, value]) => [key, fromPlain(value, arrays)]))
    case "Date":
      return new Date((content as number | null) ?? Number.NaN)
    case "Map":
      return new Map(fromPlain(content, arrays) as [unknown, unknown][])
    case "Set":
      return new Set(fromPlain(content, arrays) as unknown[])
    case "Error":
      return errorFrom(fromPlain(content, arrays) as ErrorFields)
    case "Uint8Array":
      return arrays[content as number]
    case "ArrayBuffer":
      return arrays[content as number]!.buffer
    default:
      return new VIEWS[kind]!(arrays[content as number]!.buffer)
  }
}

const VIEWS: Record<string, new (memory: ArrayBufferLike) => ArrayBufferView> = {
  Int8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
}

export interface ErrorFields {
  message: string
  code?: unknown
  name?: string
  data?: unknown
}

/** What a page or the main process learns of the other's failure. */
export function errorFields(error: unknown): ErrorFields {
  if (!(error instanceof Error)) return { message: String(error) }
  const { message, name } = error
  return {
    ...{ message, name },
    ...("code" in error && { code: error.code }),
    ...("data" in error && { data: error.data }),
  }
}

export function errorFrom({ message, ...fields }: ErrorFields): Error {
  return Object.assign(new Error(message), fields)
}
