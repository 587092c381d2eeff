import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { NARRATION } from "../../../shared/narration/narration"
import { walkFolder } from "../../files/folders/walk-folder"
import { ifUnreadable } from "../../files/if-missing"
import { fileSize } from "../../models/status"

const SOURCE = /\.[jt]sx?$/
const SKIPPED = new Set(["node_modules", "cache", "assets", "exports"])

/** A camera's recordings can be called like source, too. */
const SOURCE_MAX = 10 * 1024 * 1024

/** Whether any source of a project plays its narration. */
export async function narrationPlaced(projectDir: string): Promise<boolean> {
  const { files } = await walkFolder(projectDir, (_path, name) => !name.startsWith(".") && !SKIPPED.has(name))
  for (const file of files.filter((file) => SOURCE.test(file))) {
    const path = join(projectDir, file)
    if ((await fileSize(path)) > SOURCE_MAX) continue
    if ((await readFile(path, "utf8").catch(ifUnreadable(""))).includes(NARRATION)) return true
  }
  return false
}
