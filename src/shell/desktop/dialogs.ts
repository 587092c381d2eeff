import { access, readFile, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, dirname } from "node:path"
import { isRecord } from "../../shared/is-record"
import type { Dialogs, FileFilter, SaveDialog } from "../shell"
import { desktopOf } from "./desktop-of"
import { startFirst } from "./programs"

/** The system's own file dialogs. `notes` is the file that tells where each was left, for one that has no place of its own. */
export function createDialogs(platform = process.platform, notes?: string): Dialogs {
  const desktop = desktopOf(platform)
  let left: Promise<Record<string, unknown>> | undefined
  const lastFolders = () => {
    left ??= notes ? read(notes) : Promise.resolve({})
    return left
  }

  async function note(title: string, path: string): Promise<void> {
    const folders = await lastFolders()
    if (folders[title] === dirname(path)) return
    folders[title] = dirname(path)
    // Whoever can't write it down looks for the folder once more.
    if (notes) await writeFile(notes, JSON.stringify(folders)).catch(() => {})
  }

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
      const folder = startIn ?? (await lastFolders())[options.title] ?? homedir()
      const chosen = await desktop.pick({ ...options, filters, folder: await nearestFolder(String(folder)) })
      if (!startIn && chosen[0]) await note(options.title, chosen[0])
      return chosen
    },
    save,
    tell: (text) => startFirst(desktop.telling(text)),
  }
}

async function read(notes: string): Promise<Record<string, unknown>> {
  try {
    const noted: unknown = JSON.parse(await readFile(notes, "utf8"))
    return isRecord(noted) ? noted : {}
  } catch {
    return {}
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
