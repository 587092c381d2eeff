import { access } from "node:fs/promises"
import { basename, dirname } from "node:path"
import type { Dialogs, FileFilter, SaveDialog } from "../shell"
import { desktopOf } from "./desktop"

/** The system's own file dialogs. */
export function createDialogs(platform = process.platform): Dialogs {
  const desktop = desktopOf(platform)

  async function save({ path, filters = [], ...options }: SaveDialog): Promise<string | undefined> {
    const place = path && { folder: await nearestFolder(dirname(path)), name: basename(path) }
    const [typed] = await desktop.pick({ pick: "save", filters, ...options, ...place })
    const named = typed && withExtension(typed, filters)
    // The system asked about replacing the name as typed, not this one.
    if (named !== typed && (await exists(named!))) return save({ ...options, filters, path: named })
    return named
  }

  return {
    async open({ startIn, filters = [], ...options }) {
      return desktop.pick({ ...options, filters, folder: startIn && (await nearestFolder(startIn)) })
    },
    save,
  }
}

/** Dialogs open elsewhere, or not at all, when their folder is not there yet. */
async function nearestFolder(folder: string): Promise<string> {
  return folder === dirname(folder) || (await exists(folder)) ? folder : nearestFolder(dirname(folder))
}

function withExtension(path: string, filters: FileFilter[]): string {
  const endings = filters.flatMap((filter) => filter.extensions.map((extension) => `.${extension.toLowerCase()}`))
  const isNamed = endings.length === 0 || endings.some((ending) => path.toLowerCase().endsWith(ending))
  return isNamed ? path : path + endings[0]
}

function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}
