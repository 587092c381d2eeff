// Library files on their way from the Project panel to where they are used.

import type { AssetKind } from "../../../shared/media/assets"
import type { Asset } from "../../../shared/media/library"

const ASSET_TYPE = "application/x-pelmor-asset"
const KIND_TYPE = "application/x-pelmor-kind"
const ASSETS_TYPE = "application/x-pelmor-assets"

export interface DraggedAssets {
  /** The file that is held, by its library path or address. */
  path: string
  kind: AssetKind
  /** All that come along, it too. */
  paths: string[]
}

export function dragAssets(data: DataTransfer, { path, kind, source }: Asset, paths: readonly string[]): void {
  data.setData(ASSET_TYPE, path)
  data.setData(KIND_TYPE, kind)
  data.setData(ASSETS_TYPE, JSON.stringify(paths))
  // For places that take any file, such as a chat.
  data.setData("text/plain", source)
  data.effectAllowed = "copyMove"
  held = paths
  addEventListener("dragend", () => (held = []), { once: true })
}

/** What this window's own drag carries, until it ends: a drag itself tells that only to where it is dropped. */
let held: readonly string[] = []
export const heldAssets = () => held

/** Before a drop only the kinds of what is dragged can be read. */
export const hasAssets = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes(ASSET_TYPE) ?? false

export function droppedAssets({ dataTransfer }: DragEvent): DraggedAssets | undefined {
  const path = dataTransfer?.getData(ASSET_TYPE)
  if (!path) return undefined
  const paths = dataTransfer!.getData(ASSETS_TYPE)
  return {
    path,
    kind: dataTransfer!.getData(KIND_TYPE) as AssetKind,
    paths: paths ? (JSON.parse(paths) as string[]) : [path],
  }
}
