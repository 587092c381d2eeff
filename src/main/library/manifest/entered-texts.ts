import { FAILSAFE_SCHEMA, loadAll } from "js-yaml"
import { isRecord } from "../../../shared/is-record"

// What people enter by hand is text, also where it reads as a number: scene 010 is not scene 10.

const ENTERED = { bins: ["id", "name", "parent"], assets: ["bin", "log"] } as const

type Fields = Readonly<Record<string, unknown>>

/** Puts back what people wrote wherever YAML made a number or a truth value of it. */
export function withEnteredTexts(manifest: Fields, text: string): Fields {
  const lists = (["bins", "assets"] as const).filter((list) =>
    entriesOf(manifest, list).some((entry) => ENTERED[list].some((key) => isMisread(entry[key]))),
  )
  if (lists.length === 0) return manifest
  const [written] = loadAll(text, { schema: FAILSAFE_SCHEMA }) as [Fields]
  const corrected = lists.map((list) => {
    const texts = entriesOf(written, list)
    const entries = entriesOf(manifest, list).map((entry, i) => {
      const keys = ENTERED[list].filter((key) => isMisread(entry[key]))
      return { ...entry, ...Object.fromEntries(keys.map((key) => [key, asWritten(entry[key], texts[i]![key])])) }
    })
    return [list, entries]
  })
  return { ...manifest, ...Object.fromEntries(corrected) }
}

/** Both readings have the same entries in the same order. */
function entriesOf(manifest: Fields, list: keyof typeof ENTERED): Fields[] {
  const entries = manifest[list]
  return Array.isArray(entries) ? entries.filter(isRecord) : []
}

function isMisread(value: unknown): boolean {
  if (isRecord(value)) return Object.values(value).some(isMisread)
  return typeof value === "number" || typeof value === "boolean"
}

function asWritten(value: unknown, written: unknown): unknown {
  if (!isRecord(value) || !isRecord(written)) return isMisread(value) ? written : value
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, asWritten(each, written[key])]))
}
