import { isDeepStrictEqual } from "node:util"
import type { Rewrite } from "../files/changes/rewrites"
import { jsonText } from "../files/content/json"
import { projectSettings } from "./settings"

// A project's package.json is a text that agents change and versions hold. What the app notes there itself, such as that a
// video waits on a channel, stays as it is when such a text is put back.

const PACKAGE = "package.json"
const KEYS = ["projectId", "displayName", "plan"] as const

/** The text of then, with what the app notes as it is now; of its settings only those that are named, if any are. */
export function withLasting(then: string, now: string, settings?: readonly string[]): string {
  try {
    const [old, current] = [JSON.parse(then), JSON.parse(now)]
    const [before, after] = [projectSettings(old), projectSettings(current)]
    const kept = settings ? { ...before, ...Object.fromEntries(settings.map((name) => [name, after[name]])) } : after
    const pelmor = Object.values(kept).some((value) => value !== undefined) ? kept : undefined
    const lasting = Object.fromEntries(KEYS.map((key) => [key, current[key]]))
    const next = JSON.parse(JSON.stringify({ ...old, ...lasting, pelmor }))
    return isDeepStrictEqual(next, old) ? then : jsonText(next)
  } catch {
    return then
  }
}

/** How a file was and is, without what the app noted in it meanwhile; nothing where that is all. */
export function changedByOthers<Change extends { path: string; before: string | null; after: string | null }>(
  change: Change,
): Change | undefined {
  const { path, before, after } = change
  if (path !== PACKAGE || before === null || after === null) return change
  const was = withLasting(before, after)
  return isSameJson(was, after) ? undefined : { ...change, before: was }
}

/** Puts a text back beside what the app has noted since. */
export function besideLasting(rewrite: Rewrite, now: string | null): Rewrite {
  const { path, expect, text } = rewrite
  if (path !== PACKAGE || now === null || expect === null || text === null) return rewrite
  return isSameJson(withLasting(expect, now), now) ? { path, expect: now, text: withLasting(text, now) } : rewrite
}

function isSameJson(a: string, b: string): boolean {
  try {
    return a === b || isDeepStrictEqual(JSON.parse(a), JSON.parse(b))
  } catch {
    return false
  }
}
