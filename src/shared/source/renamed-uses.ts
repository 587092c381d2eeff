// The use of a component is known by its place ("Card 2 in main"), and gets another name when others come, go or pass it.

import { isRecord } from "../is-record"
import { addressOf, drawnAddress, fileOf, idOf, splitDrawn } from "./address"
import type { Address, RenamedUses } from "./edits"

/** An address by the names that uses have now. */
export function renamedAddress(address: Address, renamed: RenamedUses): Address {
  const { written, uses } = splitDrawn(address)
  const now = uses?.map((use) => addressOf(fileOf(use), renamed[idOf(use)] ?? idOf(use)))
  return now ? drawnAddress(written, now.join("\n")) : address
}

/** What is remembered of elements by their addresses, as keys and as values, without those that are gone. */
export function withRenamedUses<Value>(value: Value, renamed: RenamedUses): Value {
  const isGone = (address: unknown) =>
    typeof address === "string" && splitDrawn(address).uses?.some((use) => renamed[idOf(use)] === null)
  const now = (each: unknown): unknown => {
    if (typeof each === "string") return renamedAddress(each, renamed)
    if (Array.isArray(each)) return each.filter((item) => !isGone(item)).map(now)
    if (!isRecord(each)) return each
    const kept = Object.entries(each).filter(([name]) => !isGone(name))
    return Object.fromEntries(kept.map(([name, item]) => [renamedAddress(name, renamed), now(item)]))
  }
  return now(value) as Value
}
