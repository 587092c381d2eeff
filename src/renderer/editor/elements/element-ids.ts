import { newId } from "../../../shared/source/element-id"

/**
 * Gives every literal id of a snippet a fresh one, so that a copy shares none with what it was copied from. What names
 * one of them within the snippet goes on naming it.
 */
export function reId(snippet: string): { jsx: string; map: Map<string, string> } {
  const { snippets, map } = reIds([snippet])
  return { jsx: snippets[0]!, map }
}

/** The same for snippets that go to one place together: captions then follow the copy of their clip. */
export function reIds(originals: readonly string[]): { snippets: string[]; map: Map<string, string> } {
  const map = new Map<string, string>()
  const fresh = originals.map((snippet) =>
    snippet.replace(/ id="([^"]*)"/g, (_, id: string) => {
      const own = newId()
      map.set(id, own)
      return ` id="${own}"`
    }),
  )
  const snippets = fresh.map((snippet) =>
    snippet.replace(NAMED, (whole, before: string, id: string) => before + (map.get(id) ?? whole.slice(before.length))),
  )
  return { snippets, map }
}

/** Where an id is named: by captions, by a synced clip, and in drawings. */
const NAMED = /( follow="| syncTo="|url\(#| href="#)([^")]+)/g

/** The source file of an element, by its address. */
export function fileOf(source: string): string {
  return source.slice(0, Math.max(0, source.lastIndexOf(":")))
}

/** The id of an element, by its address. */
export function idOf(source: string): string {
  return source.slice(source.lastIndexOf(":") + 1)
}

/** An address for an element that a batch inserts: its later edits can name it, and the result tells where it went. */
export function pendingAddress(): string {
  return `pending:${newId()}`
}

/** The elements that a batch made under pending addresses, as its result tells. */
export function landed({ ids }: { ids: Readonly<Record<string, string>> }): string[] {
  return Object.entries(ids).flatMap(([pending, source]) => (pending.startsWith("pending:") ? source : []))
}
