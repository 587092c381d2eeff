// The props of keyed elements. Source writes such an element once for many renderings, so what one of them has for
// itself is kept in a file beside it. People write in that file too: whatever else it holds stays.

import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import type { Edit, SetEdit } from "../../shared/source/edits"
import { readForWriting } from "../files/content"
import { jsonText, parseJsonStrict, readJson, requireObject } from "../files/json"
import type { FileWrite } from "../files/replace-files"
import { splitAddress } from "./batch"

export type PropValue = null | string | boolean | number | PropValue[] | { [name: string]: PropValue }

/** Props by source file, by the key of the element, by name. */
export type Overrides = Record<string, Record<string, Record<string, PropValue>>>

type Fields = Record<string, unknown>

const pathIn = (dir: string) => join(dir, "overrides.json")

export async function readOverrides(dir: string): Promise<Overrides> {
  return parseOverrides(await readJson<unknown>(pathIn(dir), {}))
}

/** Keeps the entries that are well formed. */
export function parseOverrides(data: unknown): Overrides {
  const records = <T>(value: unknown, change: (value: unknown, name: string) => T | undefined) =>
    isRecord(value) ? mapFields(value, change) : undefined
  const prop = (value: unknown, name: string) => (!name.startsWith("__") && isPropValue(value) ? value : undefined)
  return records(data, (keys) => records(keys, (props) => records(props, prop))) ?? {}
}

export function isKeyed(edit: Edit): edit is SetEdit {
  return edit.kind === "set" && (edit.keyed === true || /:@\d+#/.test(edit.source))
}

/** Works out what a batch's sets of keyed elements write, and which of them can't be made. */
export async function overridesWrite(
  dir: string,
  edits: readonly SetEdit[],
): Promise<{ skipped: string[]; write?: FileWrite }> {
  const path = pathIn(dir)
  const before = await readForWriting(path)
  const data = requireObject(parseJsonStrict<unknown>(before ?? "", path, {}), path)
  const unchanged = JSON.stringify(data)
  const files = mapFields(data, (keys) => (isRecord(keys) ? mapFields(keys, (props) => props) : keys))
  const skipped = edits.flatMap((edit) => setProps(files, edit).map((reason) => `${edit.source} (${reason})`))
  if (JSON.stringify(files) === unchanged) return { skipped }
  return { skipped, write: { path, text: jsonText(files), before } }
}

/** Applies one set, and returns what of it can't be made. */
function setProps(files: Fields, { source, props = {}, text }: SetEdit): string[] {
  const { path, id } = splitAddress(source) ?? {}
  if (!path || !id) return ["not an element address"]
  const key = keyIn(id)
  const refused = text === undefined ? [] : ["text"]
  for (const [name, value] of Object.entries(props)) {
    const keys = path in files ? files[path] : mapFields({}, () => undefined)
    const own = isRecord(keys) && key in keys ? keys[key] : {}
    if (name === "id") continue
    if (value === undefined || value === null) {
      if (isRecord(own)) delete own[name]
    } else if (name.startsWith("__") || !isPropValue(value)) {
      refused.push(name)
    } else if (!isRecord(keys) || !isRecord(own)) {
      refused.push(`${name}: overrides.json holds something other than an object there`)
    } else {
      own[name] = value
      keys[key] = own
      files[path] = keys
    }
  }
  return refused
}

function keyIn(id: string): string {
  const key = /^@\d+#(.*)$/s.exec(id)?.[1]
  try {
    return key === undefined ? id : decodeURIComponent(key)
  } catch {
    return key!
  }
}

function isPropValue(value: unknown): value is PropValue {
  if (Array.isArray(value)) return value.every(isPropValue)
  if (isRecord(value)) return isPlain(value) && Object.values(value).every(isPropValue)
  return value === null || typeof value === "string" || typeof value === "boolean" || Number.isFinite(value)
}

function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value)
  return prototype === null || prototype === Object.prototype
}

/**
 * A record without a prototype, with each value changed and those left out that become undefined. Files and keys are
 * named by project code, and a key may well be called "constructor".
 */
function mapFields<T>(fields: object, change: (value: unknown, name: string) => T | undefined): Record<string, T> {
  const result: Record<string, T> = Object.create(null)
  for (const [name, value] of Object.entries(fields)) {
    const changed = change(value, name)
    if (changed !== undefined) result[name] = changed
  }
  return result
}
