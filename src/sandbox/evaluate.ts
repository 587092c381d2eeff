import * as solid from "solid-js"
import * as store from "solid-js/store"
import { makeInerts } from "../runtime/host/inert"
import * as jsx from "../runtime/host/jsx"
import type { Component } from "../runtime/host/mount"
import { MAKE_INERTS } from "../shared/source/tags"

/** All that a bundle can load; everything else of a project is part of it. */
const LINKED_MODULES: ReadonlyMap<string, unknown> = new Map<string, unknown>([
  ["solid-js", solid],
  ["solid-js/store", store],
  ["@pelmor/jsx", jsx],
])

/** Runs a compiled project; gives the component that its entry file exports. */
export function evaluate(bundle: string): Component {
  const module: { exports: unknown } = { exports: {} }
  const run = new Function("require", "module", "exports", MAKE_INERTS, bundle)
  run(linkModule, module, module.exports, makeInerts)
  const exported = module.exports as { default?: unknown } | undefined
  const component = exported?.default ?? exported
  if (typeof component !== "function") throw new Error("The entry file must default-export a component.")
  return component as Component
}

function linkModule(name: string): unknown {
  if (LINKED_MODULES.has(name)) return LINKED_MODULES.get(name)
  const names = [...LINKED_MODULES.keys()]
  const linked = `${names.slice(0, -1).join(", ")} and ${names.at(-1)}`
  throw new Error(
    `Cannot resolve "${name}" at runtime: a project can import only ${linked} here, and static https imports are unsupported.`,
  )
}
