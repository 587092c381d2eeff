// How elements are named, by pages, agents and the source itself:
//   index.tsx:title            by the id that is written for it
//   index.tsx:@2               by how many elements of the file come before it that have no such id
//   index.tsx:@2#intro         one rendering of such an element, by its key
//   index.tsx:~1               a loop, by how many come before it
//   index.tsx:title^index…     what one of several uses of a component draws
//   index.tsx:talk~0           one kept range of a cut clip
//   pending:k3x9a1             what a batch of edits inserts, until it has an address
// The file ends at the first colon. Ids hold any letter, also those that mean something here.

import type { Address } from "./edits"
import { newId } from "./element-id"

export const addressOf = (file: string, id: string): Address => `${file}:${id}`

/** The source file of an element. */
export const fileOf = (address: Address): string => address.slice(0, Math.max(0, address.indexOf(":")))

/** All that stands behind the file: what captions and synced clips call an element by. */
export const idOf = (address: Address): string => address.slice(address.indexOf(":") + 1)

/** Where an element is written, and by which uses of components it is drawn; nothing for what is no address. */
export function splitAddress(address: Address): { path: string; id: string; uses?: readonly string[] } | undefined {
  const { written, uses } = splitDrawn(address)
  const [path, id] = [fileOf(written), idOf(written)]
  return path && id ? { path, id, uses } : undefined
}

export const numberedId = (kind: "@" | "~", index: number): string => `${kind}${index}`

/** The part of an id that counts elements or loops. */
export function numberIn(id: string): string | undefined {
  return /^[@~]\d+(?=#|$)/.exec(id)?.[0]
}

export const isLoop = (address: Address): boolean => numberIn(idOf(address))?.startsWith("~") === true

export const keyedAddress = (written: Address, key: string): Address => `${written}#${encodeURIComponent(key)}`

/** A keyed element without its number, which changes as soon as another such element before it comes or goes. */
export const unnumbered = (address: Address): Address => address.replace(/^([^:]*:@)\d+(?=#)/, "$1")

/** Which rendering of a keyed element an id means. */
export function keyIn(id: string): string | undefined {
  const key = /^@\d+#(.*)$/s.exec(id)?.[1]
  try {
    return key && decodeURIComponent(key)
  } catch {
    return key
  }
}

/** The elements that use components stand behind where the element is written, outermost first and one a line. */
export const drawnAddress = (written: Address, uses: string): Address => `${written}^${encodeURIComponent(uses)}`

/** Where an element is written, and by which uses it is drawn if its address says so. */
export function splitDrawn(address: Address): { written: Address; uses?: string[] } {
  const [, written, uses] = /^(.+)\^([\w!'()*.~%-]+)$/s.exec(address) ?? []
  if (written === undefined || !uses!.includes("%3A")) return { written: address }
  try {
    return { written, uses: decodeURIComponent(uses!).split("\n") }
  } catch {
    return { written: address }
  }
}

/** The place by which overrides tell such an element from the others that are drawn by the same code: "Lines in intro". */
export const placeOfUses = (uses: readonly string[]): string => uses.map(idOf).reverse().join(" in ")

/** Whether a loop writes one of them once for many. */
export const areLooped = (uses: string): boolean => uses.split("\n").some((use) => idOf(use).startsWith("~"))

/** Such an address in words: "index.tsx:title, which Card 2 in intro draws". */
export function spokenAddress(address: Address): string {
  const { written, uses } = splitDrawn(address)
  return uses ? `${written}, which ${placeOfUses(uses)} draws` : written
}

/** A kept range of a cut clip, by the clip's id or address. */
export const partName = (clip: string, index: number): string => `${clip}~${index}`

/** Whether an address names a part is for a lookup to say: a written id can look the same. */
export function partAddress(address: Address): { clip: Address; index: number } | undefined {
  const [, clip, index] = /^(.*:.*)~(\d+)$/s.exec(address) ?? []
  return clip === undefined ? undefined : { clip, index: Number(index) }
}

/** Later edits of a batch name the new element by it, and the result tells where that went. */
export const pendingAddress = (): Address => addressOf("pending", newId())

export const isPending = (address: Address): boolean => fileOf(address) === "pending"

/** The elements that a batch made under such addresses, as its result tells. */
export function landed({ ids }: { ids: Readonly<Record<Address, Address>> }): Address[] {
  return Object.entries(ids).flatMap(([given, source]) => (isPending(given) ? source : []))
}
