import { stat } from "node:fs/promises"
import { basename, isAbsolute, join } from "node:path"
import { fileURLToPath } from "node:url"
import { Failure, invalidInput } from "../../shared/failure"
import type { AssetKind, AssetProbe } from "../../shared/media/assets"
import { isEndlessDrawing } from "../../shared/media/endless-drawing"
import { isWebAddress, type LibraryAddress, parseAddress } from "../../shared/media/src-name"
import { ifUnreadable } from "../files/if-missing"
import { exists, fromHome, isBelow, isTaken } from "../files/paths"
import { endOfAddress } from "../media/web-source"
import { repairLink } from "./footage-store/links"
import { knownMedia } from "./known-media"
import { libraryFile, OfflineSource } from "./library-file"
import { type LibraryPlaces, libraryRoot } from "./scoped/library-root"

/** What finding media asks of the projects. */
interface SourceProjects extends LibraryPlaces<{ name: string; dir: string }> {
  get(project: string): { dir: string }
}

/** What a project's asset library has on record beyond the files themselves. */
export interface AssetRecords {
  /** Where the bytes of the asset with this content id are. */
  sourceOf(project: string, id: string): Promise<string | undefined>
  /** The record of a file that has gone, found by its src or by where it was. */
  offline(project: string, src: string, path: string): Promise<OfflineAsset | undefined>
}

export interface OfflineAsset {
  path: string
  source: string
  kind: AssetKind
  probed?: AssetProbe
}

/** The one way from a composition's `src` to a file: what plays in one place plays everywhere. */
export class Sources {
  /** Set by the app. */
  records: AssetRecords | undefined
  constructor(readonly projects: SourceProjects) {}

  /** The absolute path, or the web address, that a src names. Its file may be missing all the same. */
  async resolveSrc(project: string | undefined, src: string): Promise<string> {
    const place = await this.#find(project, src)
    const found = isWebAddress(place) ? undefined : await stat(place).catch(ifUnreadable(undefined))
    if (!found || found.isFile() || found.isDirectory()) return place
    // Whoever opens a pipe or a device may wait for ever.
    throw invalidInput(`${src} is a device or a pipe, not a media file. Name a file.`)
  }

  async #find(project: string | undefined, src: string): Promise<string> {
    if (/^https?:/i.test(src)) return endOfAddress(src)
    if (isWebAddress(src)) {
      if (isEndlessDrawing(drawingIn(src))) throw invalidInput("A drawing in the source shows more than can be drawn.")
      return src
    }
    const address = parseAddress(src)
    if (address) return this.#resolveAddress(project, address)
    if (src.startsWith("file://")) return filePath(src)
    if (isAbsolute(fromHome(src))) return fromHome(src)
    if (!project) {
      throw new Failure("no-project", `"${src}" is a library path; pass projectId (or use an absolute path)`)
    }

    const { dir } = this.projects.get(project)
    const file = (await inProject(dir, src)) ?? (await this.records?.sourceOf(project, src))
    if (file) return file
    if (await knownMedia.get(dir, src)) {
      const way = "Put the file back, or point the clip at another one."
      throw new OfflineSource(
        `${src} is offline: it is no longer in the project's assets. ${way}`,
        join(dir, "assets", src),
      )
    }
    throw new Failure(
      "not-found",
      `No asset "${src}" in ${basename(dir)}/assets. Check the name against the assets folder, or pass an absolute path.`,
    )
  }

  async #resolveAddress(project: string | undefined, { scope, path }: LibraryAddress): Promise<string> {
    const { root, label } = libraryRoot(this.projects, scope, project)
    const file = await libraryFile(root, scope, path)
    if (await exists(file).catch(ifUnreadable(false))) return file
    throw new OfflineSource(
      `${scope}:${path} is offline: there is no such file in ${label} (${root}). Put the file back in that folder, import it into the library again, or point the clip at another file.`,
      file,
    )
  }
}

/** The SVG text of an address that holds one itself. */
function drawingIn(address: string): string {
  const [, how = "", data = ""] = /^data:image\/svg\+xml([^,]*),(.*)$/is.exec(address) ?? []
  if (/;\s*base64\s*$/i.test(how)) return Buffer.from(data, "base64").toString()
  // A "%" that stands for nothing is one itself.
  return data.replace(/(%[0-9a-f]{2})+/gi, (letters) => Buffer.from(letters.replaceAll("%", ""), "hex").toString())
}

function filePath(address: string): string {
  try {
    return fileURLToPath(address)
  } catch {
    throw invalidInput(
      `${address} is no file address. Write it as file:///folder/clip.mp4, with %25 for a "%", or pass the path.`,
    )
  }
}

async function inProject(dir: string, src: string): Promise<string | undefined> {
  for (const file of [join(dir, "assets", src), join(dir, src)]) {
    if (!isBelow(dir, file)) {
      throw invalidInput(`Path leaves the project: ${src}. Pass a path inside the project, or an absolute path.`)
    }
    // A link whose file has gone is still the library's: whoever reads it says that it is offline.
    if (!(await isTaken(file))) continue
    await repairLink(dir, file)
    return file
  }
}
