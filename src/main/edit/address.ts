import type { Address } from "../../shared/source/edits"

/** The file is what stands before the first colon. */
export function splitAddress(address: Address): { path: string; id: string } | undefined {
  const [, path, id] = /^([^:]+):(.+)$/s.exec(address) ?? []
  return path && id ? { path, id } : undefined
}

/** The part of an address that counts elements or loops; a key after it names one rendering of what is written once. */
export function numberIn(id: string): string | undefined {
  return /^[@~]\d+(?=#|$)/.exec(id)?.[0]
}
