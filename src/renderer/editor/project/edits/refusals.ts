import { isLoop, isPending } from "../../../../shared/source/address"
import type { Address, EditResult, ReplacedValue } from "../../../../shared/source/edits"
import { titleOf } from "../../elements/words"

/** What people call the element at an address, if it is there. */
type NameOf = (source: Address) => string | undefined

/** What to say of the edits that the source did not take. */
export function skippedSentence(
  { skipped, inLoops = [], hasFixedLoop }: Pick<EditResult, "skipped" | "inLoops" | "hasFixedLoop">,
  nameOf: NameOf,
): string {
  const loops = inLoops.length
  // What was to come into an element that didn't come in itself has nothing to add.
  const others = skipped.filter((entry) => !inLoops.includes(entry) && !(loops > 0 && isPending(entry)))
  const sentences: string[] = []
  if (loops > 0) {
    const which =
      loops === 1
        ? "1 element comes from a loop, so the change did not reach it."
        : `${loops} elements come from a loop, so the change did not reach them.`
    const way = hasFixedLoop
      ? "Its code makes more than plain elements, so change it there, in the Code panel."
      : "Select one and press Unroll loop in Properties to turn the loop into plain elements, then try again."
    sentences.push(`${which} ${way}`)
  }
  const [first, ...more] = others
  if (first) sentences.push(refusedSentence(first, nameOf))
  if (more.length > 0) sentences.push(`${more.length} more of these edits were refused.`)
  return sentences.join(" ")
}

/** An entry is an address, what was to be done there unless that is a change, and the reason. */
function refusedSentence(entry: string, nameOf: NameOf): string {
  const [, source = "", isNew, reason = "it is no longer in the source"] =
    /^(.*?)( \(insert\))?(?: \((.*)\))?$/s.exec(entry) ?? []
  const isInLoop = isLoop(source)
  const name = nameOf(source) ?? (isInLoop ? "The loop" : "The element")
  const what = isNew ? `Nothing was added to ${name}` : `${name} was not changed`
  return `${what}: ${reason}.${isInLoop ? " Change it in the Code panel." : ""}`
}

/** What to say of an edit while the source has a mistake in it, which has to go first. */
export const brokenSentence = (error: string) =>
  `The code has an error, so nothing can be changed by hand until it is mended: ${error.split("\n")[0]}`

/** What to say of values that the code worked out, and that a person has now set. */
export function replacedSentence([first, ...others]: readonly ReplacedValue[]): string {
  const { prop, from } = first!
  const what = prop === "text" ? "The text" : titleOf(prop)
  const more = others.length > 0 ? ` So did ${others.length} more.` : ""
  return `${what} came from {${from}} in the code and is now a fixed value.${more} Undo brings it back.`
}
