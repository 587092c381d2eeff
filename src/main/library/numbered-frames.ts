/** Some disks hold a hidden file beside each, with its name behind "._". */
const PICTURE = /^[^.].*\.(png|jpe?g|webp)$/i
/** A name that ends in a number, as the frames of a sequence do. */
const FRAME = /\d\.[a-z]+$/i

const byNumber = new Intl.Collator("en", { numeric: true })

/** The pictures that a folder plays, in order: its frames, or all of them where the number stands elsewhere in the name. */
export function framesAmong(names: readonly string[]): string[] {
  const pictures = names.filter((name) => PICTURE.test(name)).sort(byNumber.compare)
  const frames = pictures.filter((name) => FRAME.test(name))
  return frames.length > 0 ? frames : pictures
}

/** The frames of a folder that is one sequence; nothing for any other folder. */
export function sequenceFrames(names: readonly string[]): string[] | undefined {
  const frames = framesAmong(names).filter((name) => FRAME.test(name))
  return frames.length >= 2 && frames.length >= names.length * 0.9 ? frames : undefined
}
