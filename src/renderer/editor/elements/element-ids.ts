import { newId } from "../../../shared/source/element-id"

/** Gives every literal id of a snippet a fresh one, so that a copy shares none with what it was copied from. */
export function reId(snippet: string): { jsx: string; map: Map<string, string> } {
  const map = new Map<string, string>()
  const jsx = snippet.replace(/ id="([^"]*)"/g, (_, id: string) => {
    const fresh = newId()
    map.set(id, fresh)
    return ` id="${fresh}"`
  })
  return { jsx, map }
}

/** The source file of an element, by its address. */
export function fileOf(source: string): string {
  return source.slice(0, Math.max(0, source.lastIndexOf(":")))
}
