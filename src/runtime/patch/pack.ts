import { isRecord } from "../../shared/is-record"
import type { Patch } from "./messages"

// A long film comes with thousands of entries when its project starts. The browser copies them from process to process
// several times as fast as one text.

const MANY = 200

type Entries = Pick<Patch, "created" | "text" | "props" | "children">

/** Writes the entries of a large patch as JSON, but for props that JSON doesn't hold. */
export function pack(patch: Patch): Patch {
  const { created, text, children, props = [], ...others } = patch
  if (!created || created.length < MANY) return patch
  const plain: typeof props = []
  const left: typeof props = []
  for (const entry of props) (isPlain(entry[1]) ? plain : left).push(entry)
  const packed: Entries = { created, text, children, props: plain }
  return { ...others, ...(left.length > 0 && { props: left }), packed: JSON.stringify(packed) }
}

function isPlain(props: Record<string, unknown> | null): boolean {
  for (const name in props) {
    const value = props[name]
    const isHeld =
      typeof value === "number" ? Number.isFinite(value) && !Object.is(value, -0) : SIMPLE.has(typeof value)
    if (!isHeld) return false
  }
  return true
}

const SIMPLE: ReadonlySet<string> = new Set(["string", "boolean"])

/** Gives a patch with all its entries. It comes from project code, so nothing in it is sure. */
export function unpack(patch: Record<string, unknown>): { [Field in keyof Patch]: unknown } {
  const { packed, ...others } = patch
  const entries = typeof packed === "string" ? parsed(packed) : undefined
  if (!isRecord(entries)) return others
  const props = [entries.props, others.props].filter(Array.isArray).flat()
  return { ...others, ...entries, props }
}

export function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}
