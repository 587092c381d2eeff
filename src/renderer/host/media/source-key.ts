import { isWebAddress, parseAddress } from "../../../shared/media/src-name"

/**
 * One name for a `src` however it is spelled: "./a/../clip.mp4" is "clip.mp4". Only paths inside the project have several
 * spellings that surely mean one file; one that leads out of it is left for the main process to refuse.
 */
export function sourceKey(src: string): string {
  if (isWebAddress(src) || parseAddress(src) || /^(\/|~\/|file:|[a-z]:[\\/])/i.test(src)) return src
  const parts: string[] = []
  for (const part of src.split("/")) {
    if (part === "" || part === ".") continue
    if (part !== "..") parts.push(part)
    else if (parts.pop() === undefined) return src
  }
  return parts.join("/") || src
}
