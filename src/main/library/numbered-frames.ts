/** A name that ends in a number, as the frames of a sequence do. */
const FRAME = /\d\.(png|jpe?g|webp)$/i

const byNumber = new Intl.Collator("en", { numeric: true })

/** The frames of a folder that is one sequence, in order; nothing for any other folder. */
export function sequenceFrames(names: readonly string[]): string[] | undefined {
  const frames = names.filter((name) => FRAME.test(name))
  return frames.length >= 2 && frames.length >= names.length * 0.9 ? frames.sort(byNumber.compare) : undefined
}
