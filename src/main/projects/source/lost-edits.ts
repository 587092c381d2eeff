import {
  applyPatch,
  createTwoFilesPatch,
  FILE_HEADERS_ONLY,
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
  const isLost = [0, 3].some((context) => {
    const patch = structuredPatch("", "", old, mine, undefined, undefined, { context, maxEditLength: EDITS_MAX })
    return patch?.hunks.some((hunk) => {
      const alone = { ...patch, hunks: [hunk] }
      return fits(alone, theirs) && !fits(reversePatch(alone), theirs)
    })
  })
  if (!isLost) return undefined
  return createTwoFilesPatch(file, file, before, edited, undefined, undefined, { headerOptions: FILE_HEADERS_ONLY })
}

const fits = (patch: StructuredPatch, text: string) => applyPatch(text, patch) !== false
