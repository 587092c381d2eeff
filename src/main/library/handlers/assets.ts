/*
 * Maps channel names to the work behind them for a project's files. Most handlers hand their
 * arguments straight to the asset library, while the two pickers only open a dialog and return
 * what was chosen, so linking or relinking takes a second call. Reading text is the exception: it
 * resolves a src first and then takes either the local or the web path.
 */
import { readFile, stat } from "node:fs/promises"
import { basename, isAbsolute } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { MEDIA_EXTENSIONS } from "../../../shared/media/assets"
import type { BinRequest } from "../../../shared/media/library"
import { isWebAddress } from "../../../shared/media/src-name"
import type { Dialogs } from "../../../shell/shell"
import { decodeText } from "../../files/content/decode-text"
import { fetchWeb } from "../../media/web-source"
import type { AssetLibrary, AssetUse } from "../asset-library"
import { watchFolderFor } from "../links/link-watch"
import type { RelinkedFile } from "../links/relink-file"
import type { Sources } from "../sources"

/** The words of a day are far less. */
const WORDS_MAX = 64 * 1024 * 1024

const MEDIA_FILTER = { name: "Media", extensions: [...MEDIA_EXTENSIONS] }

/** The files that a project is made with. */
export function assetHandlers(
  { assets, sources }: { assets: AssetLibrary; sources: Sources },
  dialogs: Pick<Dialogs, "open">,
) {
  return {
    "project:assets": (project: string) => assets.assets(project),
    "project:credits": (project: string) => assets.credits(project),
    "project:bins": (project: string, request: BinRequest) => assets.changeBins(project, request),
    "project:asset-log": (project: string, path: string, field: string, value: string) =>
      assets.setAssetLog(project, path, field, value),

    "project:pick-files": () => dialogs.open({ pick: "files", title: "Import Media", filters: [MEDIA_FILTER] }),
    "project:link-assets": (project: string, files: string[], folder?: string) =>
      assets.linkAssets(project, files, folder),
    "project:remove-assets": (project: string, paths: string[]) => assets.removeAssets(project, paths),
    "project:rename-asset": (project: string, from: string, to: string, uses?: AssetUse[]) =>
      assets.renameAsset(project, from, to, uses),

    /** `from` is where the file was, or the src that named it. */
    "project:pick-relink": async (name: string, from?: string): Promise<string | null> => {
      // Only a full path says where to start looking. For a src such as "card/a.mov" startIn stays
      // undefined.
      const startIn = from && isAbsolute(from) ? await watchFolderFor(from) : undefined
      const message = `Find ${name}, which was moved, renamed or deleted.`
      const dialog = { pick: "file", title: `Locate ${name}`, message, button: "Relink", startIn } as const
      // A dialog that gives back an empty list leaves file undefined, which becomes null below.
      const [file] = await dialogs.open(dialog)
      return file ?? null
    },
    "project:relink-asset": (project: string, path: string, target: string) =>
      assets.relinkAsset(project, path, target),
    "project:relink-others": (project: string, others: RelinkedFile["others"]) => assets.relinkOthers(project, others),

    "media:read-text": async (project: string | undefined, src: string) => {
      const path = await sources.resolveSrc(project, src)
      // A local file is named by its last part, but an answer from the web by its whole address.
      if (!isWebAddress(path)) return { text: await readWords(path), name: basename(path) }
      const answer = await fetchWeb(path)
      // An error answer such as a 404 can have a body too, which would otherwise be decoded and
      // returned as the words.
      if (!answer.ok) throw new Failure("network", `${path} answered ${answer.status}`)
      return { text: decodeText(new Uint8Array(await answer.arrayBuffer())), name: path }
    },
  }
}

/** Clips name any file, also one that whoever opens it waits for for ever. */
async function readWords(path: string): Promise<string> {
  // stat doesn't open the file, so a named pipe is turned away here instead of blocking the read
  // until somebody writes to it. It follows links, so a link to an ordinary file passes.
  const found = await stat(path)
  // The limit is inclusive: 67,108,864 bytes are still read, one more is refused with the same
  // error as a folder.
  if (found.isFile() && found.size <= WORDS_MAX) return decodeText(await readFile(path))
  throw invalidInput(`${path} is no text file. Name one with the words and their times.`)
}
