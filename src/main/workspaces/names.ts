/*
 * Cleans what was given as a workspace's name or icon: a name that comes out empty is refused,
 * while an unusable icon is merely dropped.
 */
import { invalidInput } from "../../shared/failure"
import { beginningOf } from "../../shared/text/beginning"
import { isEmoji, WORKSPACE_NAME_MAX } from "../../shared/workspace-look"

export function cleanName(value: unknown): string {
  const line = String(value ?? "")
    .replace(/\s+/g, " ")
    .trim()
  // The cut may fall right after a space, hence the second trim.
  const name = beginningOf(line, WORKSPACE_NAME_MAX).trimEnd()
  if (!name) throw invalidInput("A workspace needs a name; pass one.")
  return name
}

/** The first character as people see one, if it is an emoji. */
export function cleanIcon(value: unknown): string {
  const text = String(value ?? "").trim()
  // Splitting by grapheme keeps an emoji of several code points whole, such as a flag.
  const [first] = new Intl.Segmenter(undefined, { granularity: "grapheme" }).segment(text)
  const icon = first?.segment ?? ""
  return isEmoji(icon) ? icon : ""
}
