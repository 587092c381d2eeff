import { type PluginObj, types as t } from "@babel/core"
import { CONTROL_FLOW, PASCAL_TO_TAG } from "../../../shared/source/tags"
import { tagOf } from "../../edit/source/tree"
import type { PassState } from "./pass-state"

/** The framework has these in its module for web pages alone. */
const WEB_ONLY: ReadonlySet<string> = new Set(["Dynamic", "Portal"])

/** Refuses the slips that would compile into something else than was meant. */
export function sourcePlugin({ tree, fault }: PassState): PluginObj {
  return {
    name: "pelmor-source",
    visitor: {
      Program(program) {
        const fail = (node: t.Node, message: string) => {
          throw program.hub.buildError(node, message, SyntaxError)
        }
        const isBound = (name: string) => program.scope.hasOwnBinding(name)
        if (tree.elements.map(tagOf).some((name) => misleading(name) && !isBound(name!))) {
          program.traverse({
            JSXOpeningElement({ node, scope }) {
              const name = t.isJSXIdentifier(node.name) ? node.name.name : ""
              const message = misleading(name)
              if (message && !scope.hasBinding(name, true)) fail(node, message)
            },
          })
        }
        if (fault) fail(fault.node, fault.message)
      },
    },
  }
}

/** What is wrong with an element of this name, unless something in the source has the name. */
function misleading(name = ""): string | undefined {
  const tag = PASCAL_TO_TAG.get(name)
  if (tag) return `<${name}> is not a tag; write the composition element as <${tag}>`
  if (!CONTROL_FLOW.has(name)) return undefined
  return `<${name}> needs an import: add \`import { ${name} } from "${WEB_ONLY.has(name) ? "solid-js/web" : "solid-js"}"\``
}
