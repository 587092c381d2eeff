import { type NodePath, type PluginObj, types as t } from "@babel/core"

type Scope = NodePath["scope"]

/** Where to look on, by source and name. */
const counts = new WeakMap<Scope, Map<string, number>>()

/**
 * The element transform asks for thousands of new names, and the transpiler looks for each from the first number on: a
 * long film would take many seconds. Here it goes on behind the last one that was free.
 */
export const freeNamesPlugin: PluginObj = {
  name: "pelmor-free-names",
  pre({ scope }) {
    const scopes = Object.getPrototypeOf(scope) as Scope
    scopes.generateUid = generateUid
  },
  visitor: {},
}

function generateUid(this: Scope, given = "temp"): string {
  const program = this.getProgramParent() as Scope & Record<"references" | "uids", Record<string, boolean>>
  const base = t.toIdentifier(given).replace(/^_+|\d+$/g, "")
  const counted = counts.get(program) ?? new Map<string, number>()
  counts.set(program, counted)
  for (let count = counted.get(base) ?? 1; ; count++) {
    const name = `_${base}${count === 1 ? "" : count}`
    const isTaken = this.hasLabel(name) || this.hasBinding(name) || this.hasGlobal(name) || this.hasReference(name)
    if (isTaken) continue
    counted.set(base, count + 1)
    program.references[name] = true
    program.uids[name] = true
    return name
  }
}
