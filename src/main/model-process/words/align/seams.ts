import type { Region } from "../timed-words"
import { type AlignedWord, validateAlignedWords } from "./place-words"

// Segments reach into each other, so the words beside a cut may come out twice over the same sound. Those are aligned
// once more, together.

/** Counts the last words of the left segment and the first of the right one. */
export interface Anchors {
  left: number
  right: number
}

/** The sound that the anchors may use: it reaches into no word that stays. */
export function jointSeamRange(
  left: readonly AlignedWord[],
  right: readonly AlignedWord[],
  anchors: Anchors,
  durationUs: number,
  contextUs: number,
): Region {
  checkAnchors(left, right, anchors)
  const before = left.at(-anchors.left - 1)?.endUs ?? 0
  const after = right[anchors.right]?.startUs ?? durationUs
  const startUs = Math.max(0, before, left.at(-anchors.left)!.startUs - contextUs)
  const endUs = Math.min(durationUs, after, right[anchors.right - 1]!.endUs + contextUs)
  if (endUs <= startUs) throw new Error("Joint seam alignment has no owned audio interval.")
  return { startUs, endUs }
}

export const anchorWords = (left: readonly AlignedWord[], right: readonly AlignedWord[], anchors: Anchors) => [
  ...left.slice(-anchors.left),
  ...right.slice(0, anchors.right),
]

/** The two segments with their anchors aligned anew. */
export function replaceSeam(
  left: readonly AlignedWord[],
  right: readonly AlignedWord[],
  replacement: readonly AlignedWord[],
  anchors: Anchors,
): [left: AlignedWord[], right: AlignedWord[]] {
  checkAnchors(left, right, anchors)
  const owned = anchorWords(left, right, anchors)
  if (replacement.length !== owned.length || replacement.some(({ text }, i) => text !== owned[i]!.text)) {
    throw new Error("Joint seam alignment changed the transcript words.")
  }
  const newLeft = [...left.slice(0, -anchors.left), ...replacement.slice(0, anchors.left)]
  const newRight = [...replacement.slice(anchors.left), ...right.slice(anchors.right)]
  validateAlignedWords([...newLeft, ...newRight])
  return [newLeft, newRight]
}

function checkAnchors(left: readonly AlignedWord[], right: readonly AlignedWord[], anchors: Anchors): void {
  if (anchors.left < 1 || anchors.right < 1) throw new Error("Alignment seam anchors must be positive.")
  if (anchors.left > left.length || anchors.right > right.length) {
    throw new Error("Alignment seam anchors exceed the segment word count.")
  }
}
