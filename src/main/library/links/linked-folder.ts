import { lstat } from "node:fs/promises"
import { join } from "node:path"
import type { Asset } from "../../../shared/media/library"
import { ifMissing } from "../../files/if-missing"

// The files of a linked folder are listed one by one, but only the link belongs to the project.

/** The library path of the linked folder that a file is reached through; nothing for a file of the project's own. */
export async function linkedFolderOf(dir: string, path: string): Promise<string | undefined> {
  const names = path.split("/")
  for (let depth = 1; depth < names.length; depth++) {
    const folder = names.slice(0, depth).join("/")
    const entry = await lstat(join(dir, "assets", folder)).catch(ifMissing(undefined))
    if (entry?.isSymbolicLink()) return folder
  }
}

/** Names a linked folder in place of its files where all of them are meant. */
export async function wholeFolders(
  dir: string,
  paths: readonly string[],
  assets: readonly Pick<Asset, "path">[],
): Promise<ReadonlySet<string>> {
  const meant = new Set(paths)
  const isWhole = new Map<string, boolean>()
  const named = new Set<string>()
  for (const path of paths) {
    const folder = await linkedFolderOf(dir, path)
    if (folder !== undefined && !isWhole.has(folder)) {
      isWhole.set(
        folder,
        assets.every((asset) => !asset.path.startsWith(`${folder}/`) || meant.has(asset.path)),
      )
    }
    named.add(folder !== undefined && isWhole.get(folder) ? folder : path)
  }
  return named
}
