// Markup that goes elsewhere takes its names along: a film with one that its source doesn't declare runs no more.

import { refuse } from "../batch"
import { namesUsedIn, scopeOf } from "../source/names"
import { type Place, SourceTree } from "../source/tree"

/** What pages know beside the names that every JavaScript has. */
const PAGE_NAMES = /^(window|self|document|navigator|location|Image|ImageData|Path2D|OffscreenCanvas|DOM[A-Z]\w*)$/

/** The names that a new markup uses and a place lacks. */
export function namesLacking(markup: string, place: Place): string[] {
  const { ast } = new SourceTree(`<>${markup}</>`, "markup.tsx")
  return [...namesUsedIn(ast.program)].filter(
    (name) => !(name in globalThis || PAGE_NAMES.test(name) || scopeOf(place, name)),
  )
}

/**
 * The names that a node would lose on its way to another place, or find with another meaning. Another file has those
 * that both declare at their top.
 */
export function namesLost({ node, up }: Place, to: Place): string[] {
  return [...namesUsedIn(node)].filter((name) => {
    const [before, after] = [scopeOf(up!, name), scopeOf(to, name)]
    return before !== after && !(before?.type === "Program" && after?.type === "Program")
  })
}

export function refuseNames(lacking: readonly string[]): never {
  const names = lacking.map((name) => `\`${name}\``).join(", ")
  return refuse(`it uses ${names}, which the source doesn't have where it would go`)
}
