import {
  applyPatch,
  createTwoFilesPatch,
  FILE_HEADERS_ONLY,
  type StructuredPatchHunk as Hunk,
  reversePatch,
  type StructuredPatch,
  structuredPatch,
} from "diff"

/** A longer way from one text to the other is not worth finding. */
const EDITS_MAX = 5000

/**
 * What was changed between two texts of a file, as a patch, if a third one lacks some of it: whoever wrote that had read
 * the file before the change. Nothing where all of it is still there, or was built upon.
 */
export function lostEdits(file: string, before: string, edited: string, now: string): string | undefined {
  // Others may have changed something else in the same line.
  const [old, mine, theirs] = [before, edited, now].map((text) => text.split(/\s+/).join("\n")) as [
    string,
    string,
    string,
  ]
  // What was taken out is known by what stands around it; all else also where that has changed.
  const isLost = [3, 0].some((context) => {
    const patch = structuredPatch("", "", old, mine, undefined, undefined, { context, maxEditLength: EDITS_MAX })
    return patch?.hunks.some((hunk) => {
      const alone = { ...patch, hunks: [hunk] }
      return fits(alone, theirs) && !fits(reversePatch(alone), theirs) && (context > 0 || !livesOn(hunk, mine, theirs))
    })
  })
  if (!isLost) return undefined
  return createTwoFilesPatch(file, file, before, edited, undefined, undefined, { headerOptions: FILE_HEADERS_ONLY })
}

/** Whether what an edit put in is still there with another value: an element is known by its id, a prop by its name. */
function livesOn({ lines }: Hunk, mine: string, theirs: string): boolean {
  const words = lines.filter((line) => line.startsWith("+")).map((line) => line.slice(1))
  const ids = words.flatMap((word) => /^id="[^"]+"/.exec(word) ?? [])
  if (ids.length > 0) return ids.some((id) => theirs.includes(id))
  const changes = structuredPatch("", "", mine, theirs, undefined, undefined, { context: 0, maxEditLength: EDITS_MAX })
  return words.some((word) => {
    const name = /^[\w-]+=/.exec(word)?.[0]
    const change = changes?.hunks.find(({ lines }) => lines.includes(`-${word}`))
    return name !== undefined && change?.lines.some((line) => line.startsWith(`+${name}`))
  })
}

const fits = (patch: StructuredPatch, text: string) => applyPatch(text, patch) !== false
