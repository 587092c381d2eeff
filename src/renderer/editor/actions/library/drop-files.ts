// Files of the computer that are dropped somewhere in the window.

import type { Asset } from "../../../../shared/media/library"
import { bridge } from "../../../host/bridge"
import type { EditorProject } from "../../project/editor-project"
import type { Libraries } from "../../project/library/libraries"
import { byName } from "../../ui/lists/by-name"
import { type AssetPlace, addAsset, addAssets } from "../add-assets"
import { importFiles } from "./import-files"

export const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes("Files") ?? false

export async function droppedPaths({ dataTransfer }: DragEvent): Promise<string[]> {
  const paths = await Promise.all([...dataTransfer!.files].map((file) => bridge.getPathForFile(file)))
  return paths.filter((path) => path !== "")
}

/** What a linked folder holds, in the order of its names. */
function filesIn(libraries: Libraries, folder: string): Asset[] {
  return libraries.own
    .assets()
    .filter(({ path }) => path.startsWith(`${folder}/`))
    .sort((a, b) => byName(a.path, b.path))
}

/** Links files into the project's library, and puts them into the film where they were let go. */
export async function addFiles(project: EditorProject, files: readonly string[], place: AssetPlace): Promise<void> {
  const time = place.time ?? project.playhead.time()
  const linked = await importFiles(project, files)
  const assets = linked.flatMap((path) => project.libraries.knownAsset(path) ?? filesIn(project.libraries, path))
  const [first, ...others] = assets
  if (others.length > 0) {
    await addAssets(
      project,
      assets.map(({ path }) => path),
      time,
      place.lane,
    )
  } else if (first) await addAsset(project, first.path, first.kind, { ...place, time })
}
