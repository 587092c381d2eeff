import { access, readFile, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, dirname } from "node:path"
import type { Dialogs, FileFilter, SaveDialog } from "../shell"
import { desktopOf } from "./desktop"
import { startFirst } from "./programs"

/** The system's own file dialogs. `notes` is the file that tells where each was left, for one that has no place of its own. */
export function createDialogs(platform = process.platform, notes?: string): Dialogs {
  const desktop = desktopOf(platform)
  let left: Record<string, string> | undefined

  async function lastFolders(): Promise<Record<string, string>> {
    const noted =
      notes && !left
        ? await readFile(notes, "utf8")
            .then(JSON.parse)
            .catch(() => undefined)
        : undefined
    left ??= typeof noted === "object" && noted !== null ? noted : {}
    return left!
  }

  async function note(title: string, path: string | undefined): Promise<void> {
    const folders = await lastFolders()
    if (!path || folders[title] === dirname(path)) return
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
      if (!startIn) await note(options.title, chosen[0])
      return chosen
    },
    save,
    tell: (text) => startFirst(desktop.telling(text)),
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
