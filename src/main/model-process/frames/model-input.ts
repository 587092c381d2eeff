// How frames and descriptions become what the model of footage search takes, and what it gives is compared.

/** The model sees frames of 224 by 224 pixels: red, green and blue bytes, row by row. */
export const FRAME_SIZE = 224
export const FRAME_BYTES = FRAME_SIZE * FRAME_SIZE * 3

const MEANS = [0.48145466, 0.4578275, 0.40821073]
const DEVIATIONS = [0.26862954, 0.26130258, 0.27577711]

/** With its two markers; one more fails inside the model. */
const MAX_TOKENS = 16
const LONGEST_WORD = 100

export function pixelValues(rgb: Uint8Array): Float32Array {
  const pixels = FRAME_SIZE * FRAME_SIZE
  const planes = new Float32Array(FRAME_BYTES)
  for (const [channel, mean] of MEANS.entries()) {
    for (let i = 0; i < pixels; i++) {
      planes[channel * pixels + i] = (rgb[3 * i + channel]! / 255 - mean) / DEVIATIONS[channel]!
    }
  }
  return planes
}

/** Scales a vector in place to the length of 1, so that products compare directions. */
export function normalize(vector: Float32Array): Float32Array {
  const length = Math.hypot(...vector)
  if (length > 0) for (let i = 0; i < vector.length; i++) vector[i]! /= length
  return vector
}

export type Vocab = ReadonlyMap<string, number>

/** One token a line; its id is the line's number from 0. */
export const readVocab = (text: string): Vocab => new Map(text.split(/\r?\n/).map((token, id) => [token, id]))

/** The ids of a description, in as many even windows as it takes. */
export function tokenize(text: string, vocab: Vocab): number[][] {
  const plain = text
    .toLowerCase()
    .normalize("NFD")
    .replace(/\p{Mn}/gu, "")
    .replace(/[\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff]/g, " $& ")
  const words = plain.match(/[\p{L}\p{N}]+|[^\s\p{L}\p{N}]/gu) ?? []
  const pieces = words.flatMap((word) => wordPieces(word, vocab))
  const count = Math.max(1, Math.ceil(pieces.length / (MAX_TOKENS - 2)))
  const size = Math.ceil(pieces.length / count)
  return Array.from({ length: count }, (_, i) => {
    return [vocab.get("[CLS]")!, ...pieces.slice(i * size, (i + 1) * size), vocab.get("[SEP]")!]
  })
}

/** The longest known beginning, then the longest known piece from there on. */
function wordPieces(word: string, vocab: Vocab): number[] {
  const unknown = [vocab.get("[UNK]")!]
  if (word.length > LONGEST_WORD) return unknown
  const pieces: number[] = []
  for (let at = 0; at < word.length; ) {
    const prefix = at === 0 ? "" : "##"
    let end = word.length
    while (end > at && !vocab.has(prefix + word.slice(at, end))) end--
    if (end === at) return unknown
    pieces.push(vocab.get(prefix + word.slice(at, end))!)
    at = end
  }
  return pieces
}
