import type { SceneNode } from "../../../../runtime/scene/node"
import type { Asset } from "../../../../shared/media/library"
import { srcFileName } from "../../../../shared/media/src-name"

/** What the Source monitor can show: a file of a library, or a scene of the project. */
export type SourceItem = SourceFileItem | SourceSceneItem

interface Named {
  /** Its marks are kept under this. */
  key: string
  name: string
}

export interface SourceFileItem extends Named {
  kind: "video" | "audio" | "image"
  /** Its library path or address. */
  path: string
}

export interface SourceSceneItem extends Named {
  kind: "scene"
  /** Its address. */
  scene: string
}

export const fileKey = (path: string) => `asset:${path}`

/** Where files of the library went that lie elsewhere now. */
export type MovedFiles = ReadonlyMap<string, string>

/** The same item, or the same file where it lies now. */
export function afterMove(item: SourceItem, moved: MovedFiles): SourceItem {
  const path = item.kind === "scene" ? undefined : moved.get(item.path)
  return path === undefined || item.kind === "scene" ? item : assetItem({ kind: item.kind, path })!
}

/** Nothing for files that neither show nor sound by themselves. */
export function assetItem({ kind, path }: Pick<Asset, "kind" | "path">): SourceFileItem | undefined {
  if (kind !== "video" && kind !== "audio" && kind !== "image") return undefined
  return { kind, key: fileKey(path), name: srcFileName(path), path }
}

export function sceneItem({ source, id, props }: SceneNode): SourceSceneItem | undefined {
  if (source === undefined) return undefined
  return { kind: "scene", key: `scene:${source}`, name: String(props.name || id || "Scene"), scene: source }
}
