import { readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { writeFileAtomic } from "../../files/write-file"

// The frame that the editor last showed of a project stands on its card. It is this machine's alone, so it lies in the
// profile folder.

const MAX_BYTES = 512 * 1024

/** The poster as a data address. */
export async function readPoster(profile: string, project: string): Promise<string | null> {
  const jpeg = await readFile(posterFile(profile, project)).catch(() => undefined)
  return jpeg ? `data:image/jpeg;base64,${jpeg.toString("base64")}` : null
}

export async function writePoster(profile: string, project: string, jpeg: unknown): Promise<void> {
  if (jpeg instanceof Uint8Array && jpeg.length <= MAX_BYTES) await writeFileAtomic(posterFile(profile, project), jpeg)
}

export async function removePoster(profile: string, project: string): Promise<void> {
  await rm(posterFile(profile, project), { force: true }).catch(() => {})
}

/** An id may come from a registry that was edited by hand. */
function posterFile(profile: string, project: string): string {
  return join(profile, "posters", `${project.replace(/[^\w-]/g, "")}.jpg`)
}
