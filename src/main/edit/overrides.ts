// The props of keyed elements. Source writes such an element once for many renderings, so what one of them has for
// itself is kept in a file beside it. People write in that file too: whatever else it holds stays.

import { isRecord } from "../../shared/is-record"
import { idOf, keyIn, placeOfUses, splitAddress } from "../../shared/source/address"
import type { Edit, InsertEdit, SetEdit } from "../../shared/source/edits"
import { keyAt } from "../../shared/source/keyed"
import type { FileWrite } from "../files/changes/replace-files"
import { jsonText, parseJsonStrict, requireObject } from "../files/content/json"
import { ownFile, readOwn, readOwnJson } from "../files/project/own-files"

type PropValue = null | string | boolean | number | PropValue[] | { [name: string]: PropValue }

/** Props by source file, by the key of the element, by name. */
export type Overrides = Record<string, Record<string, Record<string, PropValue>>>

type Fields = Record<string, unknown>

const OVERRIDES = "overrides.json"

export async function readOverrides(dir: string): Promise<Overrides> {
  return parseOverrides(await readOwnJson<unknown>(dir, OVERRIDES, {}))
}

/** Keeps the entries that are well formed. */
function parseOverrides(data: unknown): Overrides {
  const records = <T>(value: unknown, change: (value: unknown, name: string) => T | undefined) =>
    isRecord(value) ? mapFields(value, change) : undefined
  const prop = (value: unknown, name: string) => (!name.startsWith("__") && isPropValue(value) ? value : undefined)
  return records(data, (keys) => records(keys, (props) => records(props, prop))) ?? {}
}

export function isKeyed(edit: Edit): edit is SetEdit {
  return edit.kind === "set" && (edit.keyed === true || keyIn(idOf(edit.source)) !== undefined)
}

/** Whether an edit copies what may have keyed elements. */
export function isCopying(edit: Edit): edit is InsertEdit & { copied: Record<string, string> } {
  return edit.kind === "insert" && edit.copied !== undefined && Object.keys(edit.copied).length > 0
}

/** An edit names the use of a component as it was called before the batch, which can give it another place. */
export function atNewPlace(edit: Edit, renamed: Readonly<Record<string, string | null>> = {}): Edit {
  if (edit.kind !== "set") return edit
  const { uses } = splitAddress(edit.source) ?? {}
  const place = renamed[edit.place ?? (uses ? placeOfUses(uses) : "")]
  return place ? { ...edit, place } : edit
}

/** Works out what a batch writes for keyed elements, and which of its sets can't be made. */
export async function overridesWrite(
  dir: string,
  edits: readonly Edit[],
  wordless: ReadonlySet<Edit> = new Set(),
  renamed: Readonly<Record<string, string | null>> = {},
): Promise<{ skipped: string[]; write?: FileWrite }> {
  const path = await ownFile(dir, OVERRIDES)
  const before = await readOwn(dir, OVERRIDES)
  const data = requireObject(parseJsonStrict<unknown>(before ?? "", path, {}), path)
  const unchanged = JSON.stringify(data)
  const files = mapFields(data, (keys) => (isRecord(keys) ? mapFields(keys, (props) => props) : keys))
  for (const file of Object.keys(files)) if (isRecord(files[file])) files[file] = renamedKeys(files[file], renamed)
  for (const { copied } of edits.filter(isCopying)) copyProps(files, copied)
  const skipped = edits
    .filter(isKeyed)
    .flatMap((edit) =>
      [...(wordless.has(edit) ? ["text"] : []), ...setProps(files, edit)].map((reason) => `${edit.source} (${reason})`),
    )
  if (JSON.stringify(files) === unchanged) return { skipped }
  return { skipped, write: { path, text: jsonText(files), before } }
}

const placeIn = (key: string) => /^.* \((.*)\)$/s.exec(key)?.[1]

/** Whether anything is kept for these places. */
export async function hasPlaces(dir: string, places: object): Promise<boolean> {
  const keys = Object.values(await readOverrides(dir)).flatMap((kept) => Object.keys(kept))
  return keys.some((key) => Object.hasOwn(places, placeIn(key) ?? ""))
}

/** What is kept for a place goes on with what stood there. */
function renamedKeys(keys: Fields, renamed: Readonly<Record<string, string | null>>): Fields {
  const next: Fields = mapFields({}, () => undefined)
  const taken = new Set(Object.values(renamed))
  for (const [key, props] of Object.entries(keys)) {
    const place = placeIn(key)
    // Left of something that stood there once, and went while nobody looked.
    if (place !== undefined && taken.has(place) && !Object.hasOwn(renamed, place)) continue
    const now = place !== undefined && Object.hasOwn(renamed, place) ? renamed[place]! : place
    if (now !== null) next[now === place ? key : keyAt(key.slice(0, -place!.length - 3), now!)] = props
  }
  return next
}

/** Gives copies what their originals have. An id can be a key itself, or stand in one for the place. */
function copyProps(files: Fields, copied: Readonly<Record<string, string>>): void {
  const named = (id: string) => (Object.hasOwn(copied, id) ? copied[id]! : id)
  for (const keys of Object.values(files).filter(isRecord)) {
    for (const [key, props] of Object.entries(keys)) {
      const [, id, place] = /^(.*) \((.*)\)$/s.exec(key) ?? []
      const own = id === undefined ? named(key) : keyAt(named(id), place!.split(" in ").map(named).join(" in "))
      if (!(own in keys) && isRecord(props)) keys[own] = { ...props }
    }
  }
}

/** Applies one set, and returns what of it can't be made. */
function setProps(files: Fields, { source, props = {}, place: given }: SetEdit): string[] {
  const { path, id, uses } = splitAddress(source) ?? {}
  if (!path || !id) return ["not an element address"]
  const shared = keyIn(id) ?? id
  const place = given ?? (uses && placeOfUses(uses))
  const key = place === undefined ? shared : keyAt(shared, place)
  const refused: string[] = []
  for (const [name, value] of Object.entries(props)) {
    const keys = path in files ? files[path] : mapFields({}, () => undefined)
    const own = isRecord(keys) && key in keys ? keys[key] : startOf(keys, shared)
    if (name === "id") continue
    if (value === undefined || value === null) {
      if (!isRecord(keys) || !isRecord(own) || !(name in own)) continue
      delete own[name]
      keys[key] = own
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

/** An element that gets an entry of its own had the shared one until now. */
function startOf(keys: unknown, shared: string): Fields {
  const props = isRecord(keys) ? keys[shared] : undefined
  return isRecord(props) ? { ...props } : {}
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
