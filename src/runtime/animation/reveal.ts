// Texts that show bit by bit.

import { UNSPACED, unspacedWords } from "../../shared/text/words"
import { FPS } from "../../shared/time"

/** The characters that a reader counts: an emoji with its skin tone is one. */
export function graphemes(text: string): string[] {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: all of ASCII, which needs no segmenter
  if (/^[\x00-\x7f]*$/.test(text)) return text.split("")
  segmenter ??= new Intl.Segmenter(undefined, { granularity: "grapheme" })
  return Array.from(segmenter.segment(text), ({ segment }) => segment)
}

let segmenter: Intl.Segmenter | undefined

export function revealWords(text: string, share: number): string {
  if (share >= 1) return text
  // Words and the white space between them take turns.
  const pieces = text.split(/(\s+)/).flatMap((piece) =>
    UNSPACED.test(piece)
      ? unspacedWords(piece)
          .flatMap((word) => ["", word])
          .slice(1)
      : [piece],
  )
  const words = Math.floor(share * ((pieces.length + 1) / 2))
  return words > 0 ? pieces.slice(0, words * 2 - 1).join("") : ""
}

export function revealChars(text: string, share: number): string {
  if (share >= 1) return text
  const characters = graphemes(text)
  return characters.slice(0, Math.max(0, Math.floor(share * characters.length))).join("")
}

const SCRAMBLE_SET = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789!%#_"

/**
 * Random letters that settle into the text in reading order: each starts to within the first 0.7 of the run and takes
 * 0.3. The same text at the same moment always scrambles alike, so that exports match the preview.
 */
export function scrambleText(text: string, share: number): string {
  if (share >= 1) return text
  const characters = graphemes(text)
  const step = Math.trunc(share * FPS)
  const seed = hash(text)
  return characters
    .map((character, i) => {
      const settles = Math.fround(Math.ceil(((0.7 * i) / characters.length + 0.3) * FPS) / FPS)
      return share >= settles || /^\s+$/.test(character) ? character : scrambled(seed, i, step)
    })
    .join("")
}

function scrambled(seed: number, i: number, step: number): string {
  let h = seed ^ Math.imul(i + 1, 2654435761) ^ Math.imul(step + 1, 2246822507)
  h = Math.imul(h ^ (h >>> 16), 2246822507)
  h = Math.imul(h ^ (h >>> 13), 3266489909)
  h ^= h >>> 16
  return SCRAMBLE_SET.charAt((h >>> 0) % SCRAMBLE_SET.length)
}

/** FNV-1a over the text's UTF-16 units. */
function hash(text: string): number {
  let h = 2166136261
  for (let i = 0; i < text.length; i++) h = Math.imul(h ^ text.charCodeAt(i), 16777619)
  return h
}
