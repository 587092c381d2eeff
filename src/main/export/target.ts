import { basename, dirname, extname, join, relative, resolve } from "node:path"
import { safeName } from "../../shared/export/file-name"
import {
  type ExportConfig,
  type ExportFormat,
  FORMAT_IDS,
  type Normalized,
  normalizeExport,
} from "../../shared/export/settings"
import { invalidInput } from "../../shared/failure"
import { fromHome, isBelow, isTaken, leadToOne } from "../files/paths"
import { ownFolder } from "../files/project/own-files"
import { COMPUTER } from "../files/writing/write-file"

/**
 * Where a scene's file goes. A path that is not absolute counts from the folder of the project's exports, where it goes
 * unless someone says otherwise. A scene's id may be any text, also one that climbs out.
 */
export async function exportTarget(
  projectFolder: string,
  sceneId: string,
  extension: string,
  given?: string | null,
): Promise<string> {
  const path = resolve(projectFolder, "exports", fromHome(given || `${safeName(sceneId)}.${extension}`))
  if (isBelow(projectFolder, path)) await ownFolder(projectFolder, relative(projectFolder, dirname(path)))
  return path
}

/** Fails for a path that leads to a file of the film itself. */
export async function requireNotPlayed(path: string, plays: readonly string[] = []): Promise<void> {
  if (!(await isTaken(path))) return
  for (const file of plays) {
    if (!(await leadToOne(file, path))) continue
    const why = "is a file that the film plays, and the export would replace it"
    throw invalidInput(`${basename(path)} ${why}. Choose another name.`)
  }
}

/** Where a file grows until it is whole: beside its target, hidden, and apart from that of another computer. */
export function partialPath(path: string): string {
  return join(dirname(path), `.${basename(path)}.${COMPUTER}.partial`)
}

/** The settings as the exporter reads them: a file's extension says more than they do. */
export function normalizeConfig(config?: ExportConfig | null, path = ""): Normalized {
  const extension = extname(path).slice(1).toLowerCase()
  if (extension && !isFormat(extension)) {
    const known = FORMAT_IDS.map((id) => `.${id}`).join(", ")
    throw invalidInput(
      `"${path}" needs a container extension: ${known}; or .srt, .vtt, .fcpxml or .xml for captions or the cut`,
    )
  }
  const format = extension || config?.format || undefined
  if (format !== undefined && !isFormat(format)) {
    throw invalidInput(`Unknown export format "${format}": use one of ${FORMAT_IDS.join(", ")}`)
  }
  return normalizeExport({ ...config, format })
}

const isFormat = (format: string): format is ExportFormat => FORMAT_IDS.some((id) => id === format)
