/*
 * Brings one media file into the references folder of a skill. The source passes its checks first,
 * from the form of its path to whether it is playable, and only then is a target name made, found
 * free and copied to. So a source that is refused leaves no new folder or file.
 */
import { constants } from "node:fs"
import { copyFile, stat } from "node:fs/promises"
import { basename, dirname, extname, isAbsolute } from "node:path"
import { held } from "../../calls/held-files"
import { ifMissing } from "../../files/if-missing"
import { exists, makeFolder } from "../../files/paths"
import { ownFile } from "../../files/project/own-files"
import { isPlayable } from "../../library/real-media"
import { MemoryError } from "../../memory/memory-error"

const REFERENCE_MAX = 2 * 1024 ** 3

/** Copies media into a skill's references; from the same disk it takes no space. */
export async function addReferenceTo(skillDir: string, name: string, source: string, as?: string) {
  if (!isAbsolute(source)) throw new MemoryError(`Pass the reference as an absolute path, not "${source}".`)
  const found = await stat(source).catch(ifMissing(undefined))
  if (!found?.isFile()) {
    throw new MemoryError(`No file at ${source}. Check the path, or pass a link as source to download it.`)
  }
  if (found.size > REFERENCE_MAX) {
    const [size, limit] = [found.size, REFERENCE_MAX].map(sizeLabel)
    throw new MemoryError(
      `${basename(source)} is ${size}, over the ${limit} a reference may be. Split off the part that shows the style and add that.`,
    )
  }
  if (!(await isPlayable(source))) {
    throw new MemoryError(`${basename(source)} is no video, picture or sound. Pass one that shows the style.`)
  }
  const file = `references/${referenceName(as, source)}`
  const path = await ownFile(skillDir, file)
  if (await exists(path)) {
    throw new MemoryError(`${name} already has ${file}. Pass as with another name, or remove that file first.`)
  }
  await makeFolder(dirname(path))
  // The look at the path above gives a readable message; COPYFILE_EXCL still makes the copy fail
  // if a file has turned up there since. COPYFILE_FICLONE falls back to a plain copy where the
  // disk cannot share blocks.
  await copyFile(held(source), path, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE)
  return { path, file, bytes: found.size }
}

const sizeLabel = (bytes: number) =>
  bytes >= 1024 ** 3 ? `${(bytes / 1024 ** 3).toFixed(1)} GB` : `${Math.round(bytes / 1024 ** 2)} MB`

/**
 * Tidies the stem and leaves the extension as written: "Café Look.mp4" becomes "cafe-look.mp4". A
 * name without an extension takes that of the source, and a stem of which nothing is left becomes
 * "reference".
 */
function referenceName(as: string | undefined, source: string): string {
  const given = basename(as ?? source)
  const extension = extname(given)
  const stem = given
    .slice(0, given.length - extension.length)
    .normalize("NFKD")
    .replace(/[^\w.-]+/g, "-")
    .replace(/^-+|-+$/g, "")
    .toLowerCase()
  return `${stem || "reference"}${extension || extname(source)}`
}
