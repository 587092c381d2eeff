// Groups of elements that are selected together. They are no part of the project's source.

import type { Address } from "../../../../shared/source/edits"

export type Links = readonly (readonly Address[])[]

/** The element with all that is linked to it. */
export function linkedWith(links: Links = [], source: Address): readonly Address[] {
  return links.find((group) => group.includes(source)) ?? [source]
}

export function withLinks(links: Links = [], sources: readonly Address[]): Address[] {
  const groups = new Map(links.flatMap((group) => group.map((source) => [source, group] as const)))
  return [...new Set(sources.flatMap((source) => groups.get(source) ?? [source]))]
}

/** Links the elements with each other and with all that they were linked to. */
export function addLink(links: Links = [], sources: readonly Address[]): Address[][] {
  const linking = new Set(sources)
  const isJoined = (group: readonly Address[]) => group.some((source) => linking.has(source))
  const joined = new Set([...links.filter(isJoined).flat(), ...sources])
  return [...links.filter((group) => !isJoined(group)).map((group) => [...group]), [...joined]]
}

/** Takes the elements out of their groups. One that is left alone is not linked any more. */
export function dropLink(links: Links = [], sources: readonly Address[]): Address[][] {
  const dropped = new Set(sources)
  return links.map((group) => group.filter((source) => !dropped.has(source))).filter((group) => group.length > 1)
}
