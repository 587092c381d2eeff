import { applyPatch, type StructuredPatchHunk as Hunk, reversePatch, type StructuredPatch, structuredPatch } from "diff"

/** A longer way from one text to the other is not worth finding, as to a script that somebody pastes. */
const EDITS_MAX = 5000

/**
 * Whether a text lacks some of what was changed between two others: whoever wrote it had read the file before the change.
 * It lacks nothing where all of that is still there, or was built upon.
 */
export function lacksEdits(before: string, edited: string, now: string): boolean {
  return lacksAny(byWord(before), byWord(edited), byWord(now)) ?? !hasMost(before, edited, now)
}

/** Whether a text has at least half of the words that a change brought, or lacks those that it only took out. */
export function hasMost(before: string, after: string, text: string): boolean {
  const [old, changed, now] = [before, after, text].map((text) => new Set(text.split(/\s+/))) as [Words, Words, Words]
  const brought = [...changed].filter((word) => !old.has(word))
  if (brought.length > 0) return brought.filter((word) => now.has(word)).length >= brought.length / 2
  return [...old].every((word) => changed.has(word) || !now.has(word))
}

type Words = Set<string>

/** Nothing where the way from one text to the other is too long. */
function lacksAny(old: string, mine: string, theirs: string): boolean | undefined {
  // What was taken out is known by what stands around it; all else also where that has changed.
  const hunks = [3, 0].map((context) => hunksOf(old, mine, context))
  if (hunks.includes(undefined)) return undefined
  return [3, 0].some((context, i) =>
    hunks[i]!.some(
      (hunk) =>
        fits(hunk, theirs) &&
        !fits(reversePatch(hunk), theirs) &&
        (context > 0 || !livesOn(hunk.hunks[0]!, mine, theirs)),
    ),
  )
}

/** Others may have changed something else in the same line. */
const byWord = (text: string) => text.split(/\s+/).join("\n")

/** Each change between two texts as a patch of its own. */
function hunksOf(old: string, edited: string, context: number): StructuredPatch[] | undefined {
  const patch = structuredPatch("", "", old, edited, undefined, undefined, { context, maxEditLength: EDITS_MAX })
  return patch?.hunks.map((hunk) => ({ ...patch, hunks: [hunk] }))
}

/** Whether what an edit put in is still there with another value: an element is known by its id, a prop by its name. */
function livesOn({ lines }: Hunk, mine: string, theirs: string): boolean {
  const [words, old] = ["+", "-"].map((sign) =>
    lines.filter((line) => line[0] === sign).map((line) => line.slice(1)),
  ) as [string[], string[]]
  const ids = words.flatMap((word) => /^id="[^"]+"/.exec(word) ?? [])
  // The element was there before, and is there again as it was.
  if (ids.some((id) => old.some((word) => word.startsWith(id)))) return false
  if (ids.length > 0) return ids.some((id) => theirs.includes(id))
  const changes = structuredPatch("", "", mine, theirs, undefined, undefined, { context: 0, maxEditLength: EDITS_MAX })
  return words.some((word) => {
    const name = /^[\w-]+=/.exec(word)?.[0]
    const change = changes?.hunks.find(({ lines }) => lines.includes(`-${word}`))
    return name !== undefined && change?.lines.some((line) => line.startsWith(`+${name}`))
  })
}

const fits = (patch: StructuredPatch, text: string) => applyPatch(text, patch) !== false
