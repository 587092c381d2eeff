import type { SceneNode } from "../../../../runtime/scene/node"
import { isMadeUp } from "../../../../shared/source/element-id"
import { displayName } from "../../elements/names"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"

/** Shows an element that an agent named: its scene, selected, at the moment where it begins. */
export function revealIn(project: EditorProject | undefined, id: string): boolean {
  const node = project && nodeWithId(project.picture, id)
  if (!node) return false
  if (node.tag === "scene") {
    project.picture.setSceneId(id)
    return true
  }
  const scene = project.picture.sceneOf(node)
  if (scene?.id) project.picture.setSceneId(scene.id)
  project.selection.select(node.source)
  const [start] = project.picture.sceneSpan(node) ?? []
  if (start !== undefined) project.playback.setTime(start)
  return true
}

export function seekIn(project: EditorProject | undefined, scene: string, time: number): void {
  project?.picture.setSceneId(scene)
  project?.playback.setTime(time)
}

/** How people know an element that an agent named: by its name, by a word that somebody wrote as its id, or by what it is. */
export function nameIn(picture: Picture | undefined, id: string): string {
  const node = picture && nodeWithId(picture, id)
  if (node?.props.name) return String(node.props.name)
  if (!isMadeUp(id)) return id
  if (!node) return "part of the film"
  return node.tag === "scene" ? "the scene" : displayName(node)
}

function nodeWithId(picture: Picture, id: string): SceneNode | undefined {
  for (const node of picture.mount()?.world.root.walk() ?? []) if (node.id === id) return node
  return undefined
}
