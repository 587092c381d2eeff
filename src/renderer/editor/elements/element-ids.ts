import { newId } from "../../../shared/source/element-id"
import { withAttributes } from "./snippet"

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
    withAttributes(snippet, ["id"], (id) => {
      const own = newId()
      map.set(id, own)
      return own
    }),
  )
  return { snippets: fresh.map((snippet) => withAttributes(snippet, NAMING, (id) => map.get(id) ?? id)), map }
}

/** Attributes that name another element by its id. */
const NAMING = ["follow", "syncTo"]
