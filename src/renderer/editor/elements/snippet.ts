// The source text of elements, as its own grammar reads it.

import { parser } from "@lezer/javascript"
import { CONTROL_FLOW, isInPage } from "../../../shared/source/tags"

const grammar = parser.configure({ dialect: "jsx ts", top: "SingleExpression" })

type SyntaxNode = ReturnType<typeof grammar.parse>["topNode"]

/**
 * Changes what stands in quotes behind attributes of these names. Those of a page that the composition shows stay as they
 * are: its styles and drawings go by them.
 */
export function withAttributes(snippet: string, names: readonly string[], change: (value: string) => string): string {
  let changed = ""
  let end = 0
  grammar.parse(snippet).iterate({
    enter({ name, node }) {
      if (name !== "JSXAttributeValue") return
      const quoted = snippet.slice(node.from, node.to)
      const attribute = node.parent!.firstChild!
      if (!names.includes(snippet.slice(attribute.from, attribute.to)) || isOfPage(node, snippet)) return
      changed += `${snippet.slice(end, node.from)}"${change(quoted.slice(1, -1))}"`
      end = node.to
    },
  })
  return changed + snippet.slice(end)
}

function isOfPage(place: SyntaxNode, snippet: string): boolean {
  const tags = tagsAround(place, snippet)
  return tags.reduce((isPart, tag, i) => i > 0 && isInPage(tag, tags[i - 1]!, isPart), false)
}

/** The names of the elements around a place, outermost first. */
function tagsAround(place: SyntaxNode, snippet: string): string[] {
  const tags: string[] = []
  for (let at = place.parent; at; at = at.parent) {
    if (at.name !== "JSXElement") continue
    const name = at.firstChild?.getChild("JSXIdentifier") ?? at.firstChild?.getChild("JSXBuiltin")
    const tag = name ? snippet.slice(name.from, name.to) : ""
    if (!CONTROL_FLOW.has(tag)) tags.unshift(tag)
  }
  return tags
}
