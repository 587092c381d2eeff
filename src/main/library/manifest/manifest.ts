import { setImmediate } from "node:timers/promises"
import { dump, loadAll } from "js-yaml"
import { invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { notListed } from "../../../shared/media/library"
import { withEnteredTexts } from "./entered-texts"

// `assets.yml` keeps what only people and the app know of a project's media. People edit it too: keys that the app
// doesn't know stay. A manifest is never changed in place, so what is still the same object needs no new text.

export type Manifest = Readonly<Record<string, unknown>>

export type AssetRecord = Readonly<Record<string, unknown>> & { readonly path: string }

const MANIFEST_HEADER = "# Asset library. Edited by the app; hand edits are read on the next load.\n"

const WRITTEN_AT_ONCE = 500

/** A few lines of them, each of several more, stand for more than there is memory. */
const ALIASES_MAX = 10

export function parseManifest(text: string): Manifest {
  const [manifest = {}, ...more] = load(text)
  if (!isRecord(manifest) || more.length > 0) {
    throw mistake("it must be one list of names and values, such as assets: and bins:")
  }
  return withEnteredTexts(manifest, text)
}

/** Thousands of new records are written bit by bit, so that the app goes on meanwhile. */
export async function renderManifest(manifest: Manifest): Promise<string> {
  const parts: string[] = [MANIFEST_HEADER]
  for (const [key, value] of Object.entries(manifest)) {
    if (key !== "assets" || !Array.isArray(value) || value.length === 0) {
      parts.push(yaml({ [key]: value }))
      continue
    }
    parts.push("assets:\n")
    for (const [index, record] of value.entries()) {
      if (index % WRITTEN_AT_ONCE === WRITTEN_AT_ONCE - 1) await setImmediate()
      parts.push(renderRecord(record))
    }
  }
  return parts.join("")
}

/** The records by their path; of two with the same path, the later one counts. */
export function recordsOf({ assets }: Manifest): Map<string, AssetRecord> {
  const records = Array.isArray(assets) ? assets : []
  return new Map(records.filter(isAssetRecord).map((record) => [record.path, record]))
}

/** Changes one file's record; fails when the library doesn't list the file. */
export function withRecord(manifest: Manifest, path: string, change: (record: AssetRecord) => AssetRecord): Manifest {
  const records = recordsOf(manifest)
  const record = records.get(path)
  if (!record) throw notListed(path)
  return { ...manifest, assets: [...records.set(path, change(record)).values()] }
}

export function isAssetRecord(value: unknown): value is AssetRecord {
  return isRecord(value) && typeof value.path === "string"
}

function load(text: string): unknown[] {
  try {
    return loadAll(text, { maxAliases: ALIASES_MAX })
  } catch (error) {
    throw mistake((error as Error).message.split("\n")[0]!.replace(/:$/, ""))
  }
}

function mistake(detail: string) {
  return invalidInput(`assets.yml has a mistake and was left as it is. Fix it and the library comes back: ${detail}.`)
}

/** Long lists are mostly as they were, and writing text takes the most time. */
const rendered = new WeakMap<object, string>()

function renderRecord(record: unknown): string {
  if (!isRecord(record)) return yaml({ assets: [record] }).slice("assets:\n".length)
  let text = rendered.get(record)
  if (text === undefined) {
    text = yaml({ assets: [record] }).slice("assets:\n".length)
    rendered.set(record, text)
  }
  return text
}

function yaml(value: object): string {
  return dump(value, { noRefs: true, lineWidth: -1 })
}
