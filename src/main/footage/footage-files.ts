import { realpath } from "node:fs/promises"
import { relative, sep } from "node:path"
import { parseAddress } from "../../shared/media/src-name"
import { isBelow } from "../files/paths"
import type { AssetLibrary } from "../library/asset-library"
import { localMedia, type MediaPlaces } from "../library/media-file"
import { pathInLibrary } from "../library/move-asset"
import { addressOf } from "../library/scoped/address-uses"
import { libraryRoot } from "../library/scoped/library-root"
import type { Projects } from "../projects/projects"
import type { ProjectRecord } from "../registry/registry"
import type { FootageFile } from "./index-footage"

/** What finding a project's footage takes. */
export interface FootagePlaces extends MediaPlaces {
  projects: Projects
  assets: Pick<AssetLibrary, "assets">
}

/** The videos and images of a project's library that can be read now. */
export async function libraryFootage({ assets }: FootagePlaces, { id }: ProjectRecord): Promise<FootageFile[]> {
  const library = await assets.assets(id)
  return library.assets
    .filter(({ kind, offline }) => !offline && (kind === "video" || kind === "image"))
    .map(({ path, source }) => ({ src: path, abs: source }))
}

/** The files that an agent names, each as the project's sources do. */
export function namedFootage(
  places: FootagePlaces,
  project: ProjectRecord,
  paths: readonly string[],
): Promise<FootageFile[]> {
  return Promise.all(
    paths.map(async (path) => {
      const abs = await localMedia(places, { path, projectId: project.id })
      return { src: parseAddress(path) ? path : await sourceName(places, project, abs), abs }
    }),
  )
}

async function sourceName({ projects }: FootagePlaces, { id, dir }: ProjectRecord, abs: string): Promise<string> {
  const own = await pathInLibrary(dir, abs).catch(() => undefined)
  if (own !== undefined) return own
  for (const scope of ["workspace", "shared"] as const) {
    try {
      const [root, file] = await Promise.all([libraryRoot(projects, scope, id).root, abs].map((path) => realpath(path)))
      if (isBelow(root!, file!)) return addressOf({ scope, path: relative(root!, file!).split(sep).join("/") })
    } catch {
      // There is no such library.
    }
  }
  return abs
}
