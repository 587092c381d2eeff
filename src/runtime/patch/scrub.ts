import { unwrap } from "solid-js/store"
import { copyProps } from "../scene/node"
import type { Patch } from "./messages"

/**
 * Takes out of a patch, in place, what can't leave the realm; gives the names of what was left out. The host then
 * unsets such a prop: it would otherwise go on showing the value before.
 */
export function scrubPatch(patch: Patch): string[] {
  const left: string[] = []
  for (const entry of patch.props ?? []) {
    const [, given, unset] = entry
    // The encoder keeps the record itself, to know the value by.
    const set = copyProps(given ?? {})
    const refused = Object.keys(set).filter((name) => !makeCopyable(set, name))
    for (const name of refused) delete set[name]
    if (given) entry[1] = set
    if (refused.length > 0) entry[2] = [...(unset ?? []), ...refused]
    left.push(...refused)
  }
  // A project may call `__inspect` itself, with any value.
  const inspect = patch.inspect?.filter(([key, value]) => isCopyable(value) || !left.push(key))
  if (inspect) patch.inspect = inspect
  return left
}

/** What a project keeps in a store is watched through a proxy, which can't be copied; what lies behind it can. */
function makeCopyable(set: Record<string, unknown>, name: string): boolean {
  if (isCopyable(set[name])) return true
  const plain = unwrap(set[name])
  if (!isCopyable(plain)) return false
  set[name] = plain
  return true
}

function isCopyable(value: unknown): boolean {
  try {
    structuredClone(value)
    return true
  } catch {
    return false
  }
}
