import { beginningOf } from "../text/beginning"

/** Disks take 255 bytes. What is left is for the ending, and for the number or the words that are put behind it. */
const NAME_BYTES = 180

const bytesOf = (text: string) => new TextEncoder().encode(text).length

/** What every file system accepts of a name, which may hold any character. It can be empty. A dot in front would hide it. */
export function fileNamePart(name: string): string {
  return beginningOf(name.replace(/[/\\:*?"<>|\p{Cc}]+/gu, "-").replace(/^[\s.]+/, ""), NAME_BYTES, bytesOf)
}

/** The name of a file that is made of a project or a scene. */
export function safeName(name: string): string {
  return fileNamePart(name) || "export"
}
