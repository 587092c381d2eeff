// Media that was moved, renamed or deleted is pointed at where it is now.

import type { Asset } from "../../../../shared/media/library"
import { srcFileName } from "../../../../shared/media/src-name"
import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import type { SourceEdits } from "../../project/edits/source-edits"
import type { Picture } from "../../project/picture/picture"
import { ask } from "../../ui/dialog/ask"
import { attempt, notify } from "../../ui/toast"
import { fileUses } from "./file-uses"
import { importFiles } from "./import-files"

/** Something that can't be found any more. */
export interface Offline {
  /** The file of the project's library; none for a file outside of it, and for one that left a folder which is linked. */
  asset?: Asset
  /**
   * Either a path in the project's library or the place of a file outside it, just as the clip has
   * it written. relinkTo() searches the clips for this very string when there is no asset.
   */
  src: string
}

/**
 * Matches a leading slash, a drive such as "C:\" or "c:/", and a leading double backslash.
 * "media/a.mp4" matches none of them, so it counts as a library path.
 */
const isAbsolutePath = (path: string) => /^(\/|[a-z]:[\\/]|\\\\)/i.test(path)

/** What of the selection is offline: of files, if they were touched last, else what the selected clips play. */
export function offlineTargets({ libraries, selection, picture }: EditorProject): Offline[] {
  if (libraries.isFocused()) {
    // While another library is shown the answer is empty; it does not fall back to the clips.
    const files =
      libraries.shown() === libraries.own ? libraries.own.sel().flatMap((path) => libraries.own.asset(path) ?? []) : []
    return files.filter(({ offline }) => offline).map((asset) => ({ asset, src: asset.path }))
  }
  // A set, so that a file played by five clips is listed once. Elements without a string as src
  // drop out.
  const srcs = new Set(selection.nodes().flatMap(({ props: { src } }) => (typeof src === "string" ? src : [])))
  return [...srcs].flatMap((src): Offline[] => {
    // A clip may name a file by its library path or by the place the library took it from, so both
    // are tried.
    const asset = libraries.own.asset(src) ?? libraries.own.assets().find(({ source }) => source === src)
    // For a listed file the library's own flag decides, and the errors of the picture are not
    // asked.
    if (asset) return asset.offline ? [{ asset, src }] : []
    // A file the library doesn't list counts as offline only if the mounted picture failed to load
    // it. With nothing mounted, none does.
    return picture.mount()?.media.errors.has(src) ? [{ src }] : []
  })
}

export async function relinkSelected(project: EditorProject): Promise<void> {
  // One file is asked about at a time. Others that lie in the same folder may be offered by
  // relinkTo().
  const [first] = offlineTargets(project)
  if (first) await relink(project, first)
}

/** Asks where the file is now. */
export async function relink(project: EditorProject, offline: Offline): Promise<void> {
  const { asset, src } = offline
  await attempt(async () => {
    const picked = await project.main.invoke(
      "project:pick-relink",
      srcFileName(asset?.path ?? src),
      asset?.source ?? src,
    )
    if (picked) await relinkTo(project, offline, picked)
  })
}

async function relinkTo(project: EditorProject, { asset, src }: Offline, picked: string): Promise<void> {
  const { id, main, libraries } = project
  if (!asset) {
    // The clips keep their way of naming: an absolute src becomes the picked path, any other
    // becomes a library path, which may first need an import.
    const found = isAbsolutePath(src) ? picked : await libraryPathOf(project, picked)
    // The import gave no path, so the clips stay as they are.
    if (found === undefined) return
    await repoint(project.picture, project.edits, new Map([[src, found]]))
    notify(`Relinked ${srcFileName(src)} to ${srcFileName(picked)}`)
    return
  }
  libraries.own.expectBack()
  const { note, others } = await main.invoke("project:relink-asset", id, asset.path, picked)
  const more = others.length > 0 && (await areWanted(others, picked)) ? others : []
  // Maps old places to new ones. Clips that name the file by its library path aren't in here, as
  // that path still leads to it.
  const moves = new Map([[asset.source, picked]])
  // Read before load() below brings in the new list. A file without a known source maps its target
  // to itself, which changes no clip.
  for (const { path, target } of more) moves.set(libraries.own.asset(path)?.source ?? target, target)
  if (more.length > 0) await main.invoke("project:relink-others", id, more)
  // Clips can also name files by where they lay.
  await repoint(project.picture, project.edits, moves)
  libraries.own.expectBack()
  await libraries.own.load()
  // The one that was picked counts too: two others accepted make "Relinked 3 files".
  notify(note ?? (more.length === 0 ? `Relinked ${srcFileName(asset.path)}` : `Relinked ${more.length + 1} files`))
}

async function libraryPathOf(project: EditorProject, file: string): Promise<string | undefined> {
  // A file that the library already lists is used again instead of being imported twice.
  const listed = project.libraries.own.assets().find(({ source }) => source === file)
  return listed?.path ?? (await importFiles(project, [file]))[0]
}

function areWanted(others: readonly { path: string }[], picked: string): Promise<boolean> {
  const isOne = others.length === 1
  // Cuts off the last part of the path, after a slash or a backslash, and names the folder by what
  // is left.
  const folder = srcFileName(picked.replace(/[/\\][^/\\]*$/, ""))
  return ask({
    title: isOne ? "Relink 1 more offline file?" : `Relink ${others.length} more offline files?`,
    body: `${isOne ? "This offline file is" : "These offline files are"} also in the folder you picked, ${folder}:`,
    list: others.map(({ path }) => path),
    confirm: "Relink All",
    cancel: "Not Now",
    confirmDefault: true,
  })
}

async function repoint(picture: Picture, edits: SourceEdits, moves: ReadonlyMap<string, string>): Promise<void> {
  const uses = fileUses(picture)
  // Each use of an old place gives one edit, and all go into a single write. Where no clip names
  // the old places, nothing is written.
  const moved = [...moves].flatMap(([from, src]) =>
    (uses.get(from) ?? []).map((use): SetEdit => ({ kind: "set", ...use, props: { src } })),
  )
  if (moved.length > 0) await edits.write(moved, undefined, "Relink media")
}
