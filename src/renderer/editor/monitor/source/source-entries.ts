/*
 * Lists what the Source monitor can open as entries of the command search: files of the libraries
 * first, then the scenes of the mounted project. The list is built anew from the current project
 * at each call, and running an entry opens its item in that project's monitor.
 */
import { currentProject } from "../../commands/command"
import type { Entry } from "../../commands/search/entries"
import type { EditorProject } from "../../project/editor-project"
import type { IconName } from "../../ui/icon"
import { assetItem, type SourceItem, sceneItem } from "./source-item"
import { sourceOf } from "./source-monitor"

const ICONS: Record<SourceItem["kind"], IconName> = { video: "video", audio: "audio", image: "image", scene: "frame" }

/** Opens clips and scenes from the command search, so that hands stay on the keyboard. */
export function sourceEntries(): Entry[] {
  const project = currentProject()
  if (!project) return []
  return itemsOf(project).map((item) => ({
    title: `Open in Source: ${item.kind === "scene" ? item.name : item.path}`,
    icon: ICONS[item.kind],
    run: () => sourceOf(project).open(item),
  }))
}

function itemsOf({ libraries, picture }: EditorProject): SourceItem[] {
  const assets = [libraries.own, libraries.others.workspace, libraries.others.shared].flatMap((view) => view.assets())
  // assetItem gives undefined for kinds that can't be opened; the empty array makes flatMap drop
  // them.
  const files = assets.filter(({ offline }) => !offline).flatMap((asset) => assetItem(asset) ?? [])
  const scenes = picture.mount()?.world.scenes() ?? []
  return [...files, ...scenes.flatMap((scene) => sceneItem(scene) ?? [])]
}
