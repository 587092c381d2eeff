/*
 * Describes the changes that can be asked of a skill, and holds the checks for them. The checks
 * return nothing when the input passes, and otherwise throw a `MemoryError` whose message tells
 * the caller how to put it right. `supportPath` and `patched` also return a result, the normalized
 * path and the new text. None of them touches the disk.
 */
import { isAbsolute, join, normalize, sep } from "node:path"
import { MemoryError } from "../memory/memory-error"
import { SKILL_NAME } from "../projects/settings"
import { frontmatter } from "./frontmatter"

// What may be asked of a skill's text and files, and what is refused.

export const SKILL = "SKILL.md"
const SUPPORT_DIRS = ["references", "templates", "scripts", "assets", "motion", "examples"]

/**
 * Counted in characters, unlike `FILE_MAX`, which is in bytes.
 */
const SKILL_MAX = 100_000
export const DESC_MAX = 1024
const FILE_MAX = 1024 * 1024

export type SkillOp =
  | { action: "create" | "rewrite"; name: string; content: string }
  | {
      action: "patch"
      name: string
      oldString: string
      newString: string
      replaceAll?: boolean
      filePath?: string
    }
  | { action: "write_file"; name: string; filePath: string; fileContent: string }
  | { action: "remove_file"; name: string; filePath: string }
  | { action: "delete"; name: string }

export function checkSkillName(name: string, advice = 'Pass a name such as "brand-captions".'): void {
  if (SKILL_NAME.test(name)) return
  throw new MemoryError(`Skill names use lowercase letters, digits and hyphens, and "${name}" does not. ${advice}`)
}

/** A supporting file's path in the skill's folder. */
export function supportPath(file: string): string {
  // Normalizing comes before the checks, so that dots can't hide where a path leads:
  // `references/../../x` becomes `../x`, and `..` is not among the folders. A folder alone is
  // refused as well: `references` has one part, and `references/` ends in an empty one.
  const path = normalize(file)
  const parts = path.split(sep)
  if (!isAbsolute(path) && parts.length > 1 && parts.every((part) => part !== "") && SUPPORT_DIRS.includes(parts[0]!)) {
    return join(...parts)
  }
  throw new MemoryError(
    `Supporting files go under ${SUPPORT_DIRS.map((dir) => `${dir}/`).join(", ")}, and "${file}" does not. Pass a filePath inside one of them.`,
  )
}

export function checkSkillText(name: string, text: string): void {
  const refuse = (why: string) => {
    throw new MemoryError(why)
  }
  if (text.length > SKILL_MAX) {
    refuse(`SKILL.md for ${name} is ${text.length} chars (max ${SKILL_MAX}). Move depth into references/.`)
  }
  const head = frontmatter(text)
  // Throws directly instead of through `refuse`, because TypeScript wouldn't rule out a missing
  // `head` after that call.
  if (!head) {
    throw new MemoryError(
      "SKILL.md must start with frontmatter (---, name: …, description: …, ---). Add it at the top.",
    )
  }
  if (head.name !== name) {
    refuse(
      `frontmatter name "${head.name}" must equal the folder name "${name}". Set name: ${name} in the frontmatter.`,
    )
  }
  if (!head.description) {
    refuse("frontmatter needs a description. Add one in the form 'Use when <trigger>. <one-line behaviour>.'")
  }
  if (head.description.length > DESC_MAX) {
    refuse(
      `description is ${head.description.length} chars (max ${DESC_MAX}). Shorten it, and move detail into the body.`,
    )
  }
  if (!head.body.trim()) refuse("SKILL.md needs a body after the frontmatter. Write the procedure there.")
}

/**
 * Measures UTF-8 bytes, so a letter such as "é" counts twice. Exactly 1 MiB still passes.
 */
export function checkSupportSize(filePath: string, text: string): void {
  if (Buffer.byteLength(text) <= FILE_MAX) return
  throw new MemoryError(`${filePath} is over 1 MiB. Split it, or keep the large file outside the skill.`)
}

export function patched(
  text: string,
  { oldString, newString, replaceAll }: Extract<SkillOp, { action: "patch" }>,
  where: string,
): string {
  // One split both counts and replaces: n occurrences give n + 1 parts. An empty `oldString` would
  // split between characters, so it is treated as not found.
  const parts = oldString ? text.split(oldString) : [text]
  if (parts.length === 1) {
    throw new MemoryError(`oldString not found in ${where}. Read the file and copy oldString from it exactly.`)
  }
  if (parts.length > 2 && !replaceAll) {
    throw new MemoryError(`oldString occurs ${parts.length - 1} times. Add context to it, or pass replaceAll.`)
  }
  // Joining inserts `newString` literally, whereas `replace` would give a special meaning to
  // patterns such as `$&`.
  return parts.join(newString)
}
