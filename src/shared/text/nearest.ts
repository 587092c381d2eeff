/** The word that somebody meant who wrote one that there is not, if any is like it: "fontsize" for "fontSize". */
export function nearest(written: string, words: readonly string[]): string | undefined {
  const alike = words.map((word) => ({ word, share: likeness(written.toLowerCase(), word.toLowerCase()) }))
  const [best] = alike.sort((a, b) => b.share - a.share)
  return best && best.share >= ALIKE ? best.word : undefined
}

const ALIKE = 0.65

/** Which share of both words' letters stands in both, in the same order. One that holds the other whole is nearer. */
function likeness(a: string, b: string): number {
  // The most letters in common up to each letter of `b`, for as much of `a` as has been gone through.
  let common = new Array<number>(b.length + 1).fill(0)
  for (const letter of a) {
    const next = [0]
    for (let i = 0; i < b.length; i++) {
      next.push(b[i] === letter ? common[i]! + 1 : Math.max(common[i + 1]!, next[i]!))
    }
    common = next
  }
  const whole = a.includes(b) || b.includes(a) ? 0.2 : 0
  return (2 * common.at(-1)!) / (a.length + b.length) + whole
}
