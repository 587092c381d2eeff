import { readdir } from "node:fs/promises"
import { dirname, join } from "node:path"
import { readPackageJson } from "../files/package-json"
import type { ProjectRecord } from "./registry"

/** Where a project is whose folder was renamed: among its old neighbours, with the project's id in it. */
export async function findRenamed(
  { id, dir }: ProjectRecord,
  isOfAnother: (folder: string) => boolean,
): Promise<string | undefined> {
  const holder = dirname(dir)
  const folders = (await readdir(holder).catch(() => [])).map((name) => join(holder, name))
  const hasId = await Promise.all(
    folders.map(async (folder) => {
      const pkg = await readPackageJson(join(folder, "package.json")).catch(() => undefined)
      return pkg?.projectId === id && !isOfAnother(folder)
    }),
  )
  const [found, ...copies] = folders.filter((_folder, i) => hasId[i])
  return copies.length === 0 ? found : undefined
}
