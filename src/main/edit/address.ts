import { splitDrawn } from "../../shared/source/drawn-address"
import type { Address } from "../../shared/source/edits"

/** The file is what stands before the first colon. */
export function splitAddress(address: Address): { path: string; id: string; uses?: readonly string[] } | undefined {
  const { written, uses } = splitDrawn(address)
  const [, path, id] = /^([^:]+):(.+)$/s.exec(written) ?? []
  return path && id ? { path, id, uses } : undefined
}

/** The part of an address that counts elements or loops; a key after it names one rendering of what is written once. */
export function numberIn(id: string): string | undefined {
  return /^[@~]\d+(?=#|$)/.exec(id)?.[0]
}

/** What an address says of which rendering of a keyed element is meant. */
export function keyIn(id: string): string | undefined {
  const key = /^@\d+#(.*)$/s.exec(id)?.[1]
  try {
    return key && decodeURIComponent(key)
  } catch {
    return key
  }
}
