import { realpath } from "node:fs/promises"
import { dirname, isAbsolute } from "node:path"
import type { Asset } from "../../shared/media/library"
import { parseAddress } from "../../shared/media/src-name"
import { counted } from "../../shared/numbers"
import { ifUnreadable } from "../files/if-missing"
import { exists, pathWithin } from "../files/paths"
import type { AssetLibrary } from "../library/asset-library"
import { OfflineSource } from "../library/library-file"
import { localMedia, type MediaPlaces } from "../library/media-file"
import { pathInLibrary } from "../library/move-asset"
import { addressOf } from "../library/scoped/address-uses"
import { libraryRoot } from "../library/scoped/library-root"
import { listLibrary } from "../library/scoped/list-library"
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
    .filter((asset) => !asset.offline && isFootage(asset))
    .map(({ path, source }) => ({ src: path, abs: source }))
}

/**
 * Tells which names of an index nobody bears any more. What lies on a drive that isn't plugged in is only away, and files
 * of other libraries and folders stay until they are deleted.
 */
export async function goneFootage({ assets, sources }: FootagePlaces, { id }: ProjectRecord) {
  const library = await assets.assets(id)
  const listed = new Set(library.assets.map(({ path }) => path))
  return async (src: string): Promise<boolean> => {
    if (listed.has(src)) return false
    if (!isAbsolute(src) && !parseAddress(src)) return true
    const place = await sources
      .resolveSrc(id, src)
      .catch((error) => (error instanceof OfflineSource ? error.path : undefined))
    if (place === undefined || (await exists(place).catch(ifUnreadable(true)))) return false
    return exists(dirname(place)).catch(ifUnreadable(false))
  }
}

/** The libraries beside the project's own that hold footage, as a sentence names them. */
export async function otherLibraries({ projects }: FootagePlaces, { id }: ProjectRecord): Promise<string[]> {
  const named = (["workspace", "shared"] as const).map(async (scope) => {
    const { root, label } = libraryRoot(projects, scope, id)
    const count = (await listLibrary(root, scope)).filter(isFootage).length
    return count > 0 ? `${label} (${counted(count, "file")}, as ${scope}:…)` : []
  })
  return (await Promise.all(named.map((name) => name.catch(() => [])))).flat()
}

const isFootage = ({ kind }: Asset) => kind === "video" || kind === "image"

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
  const own = await pathInLibrary(dir, abs).catch(ifUnreadable(undefined))
  if (own !== undefined) return own
  for (const scope of ["workspace", "shared"] as const) {
    try {
      const [root, file] = await Promise.all([libraryRoot(projects, scope, id).root, abs].map((path) => realpath(path)))
      const path = pathWithin(root!, file!)
      if (path !== undefined) return addressOf({ scope, path })
    } catch (error) {
      // There may be no such library.
      ifUnreadable(undefined)(error)
    }
  }
  return abs
}
