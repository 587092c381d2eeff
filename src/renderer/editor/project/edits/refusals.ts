import type { EditResult, ReplacedValue } from "../../../../shared/source/edits"

/** What to say of the edits that the source did not take, each written as its address and the reason. */
export function skippedSentence({ skipped, inLoops = [] }: Pick<EditResult, "skipped" | "inLoops">): string {
  const loops = inLoops.length
  // What was to come into an element that didn't come in itself has nothing to add.
  const others = skipped.filter((entry) => !inLoops.includes(entry) && !(loops > 0 && entry.startsWith("pending:")))
  const sentences: string[] = []
  if (loops > 0) {
    const which =
      loops === 1
        ? "1 element comes from a loop, so the change did not reach it."
        : `${loops} elements come from a loop, so the change did not reach them.`
    sentences.push(
      `${which} Select one and press Unroll loop in Properties to turn the loop into plain elements, then try again.`,
    )
  }
  if (others.length > 0) sentences.push(`Not written: ${others.join(", ")}.`)
  return sentences.join(" ")
}

/** What to say of values that the code worked out, and that a person has now set. */
export function replacedSentence([first, ...others]: readonly ReplacedValue[]): string {
  const { prop, from } = first!
  const what = prop === "text" ? "The text" : `\`${prop}\``
  const more = others.length > 0 ? ` So did ${others.length} more.` : ""
  return `${what} came from {${from}} in the code and is now a fixed value.${more} Undo brings it back.`
}
