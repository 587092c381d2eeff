import { readdir } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { ifUnreadable } from "../files/if-missing"
import { readPackageJson } from "../files/project/package-json"
import { TEMP_PREFIX } from "../files/writing/write-file"
import type { ProjectRecord } from "../registry/registry"

/** Where a project is whose folder, or the one that holds it, was renamed: near its old place, with its id in it. */
export async function findLostFolder(
  { id, dir }: ProjectRecord,
  isOfAnother: (folder: string) => boolean,
): Promise<string | undefined> {
  const holder = dirname(dir)
  const folders = [
    ...(await inside(holder)),
    ...(await inside(dirname(holder))).filter((other) => other !== holder).map((other) => join(other, basename(dir))),
  ]
  const hasId = await Promise.all(
    folders.map(async (folder) => {
      const pkg = await readPackageJson(folder).catch(ifUnreadable(undefined))
      return pkg?.projectId === id && !isOfAnother(folder)
    }),
  )
  const [found, ...copies] = folders.filter((_folder, i) => hasId[i])
  return copies.length === 0 ? found : undefined
}

/** A copy that is being made has no id of its own yet. */
async function inside(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(ifUnreadable([]))
  return names.filter((name) => !name.startsWith(TEMP_PREFIX)).map((name) => join(folder, name))
}
