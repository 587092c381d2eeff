import { sha1 } from "../files/content/sums"

/** Numbers from 0 to 1 that look random and are the same for the same seed. */
export function seeded(seed: number): () => number {
  let drawn = 0
  return () => Number.parseInt(sha1(`${seed}.${drawn++}`).slice(0, 8), 16) / 2 ** 32
}
