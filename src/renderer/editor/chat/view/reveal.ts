import type { SceneNode } from "../../../../runtime/scene/node"
import { isMadeUp } from "../../../../shared/source/element-id"
import { displayName } from "../../elements/names"
import type { EditorProject } from "../../project/editor-project"

/** Shows an element that an agent named: its scene, selected, at the moment where it begins. */
export function revealIn(project: EditorProject | undefined, id: string): boolean {
  const node = project && nodeWithId(project, id)
  if (!node) return false
  if (node.tag === "scene") {
    project.setSceneId(id)
    return true
  }
  const scene = project.sceneOf(node)
  if (scene?.id) project.setSceneId(scene.id)
  project.select(node.source)
  const [start] = project.sceneSpan(node) ?? []
  if (start !== undefined) project.setTime(start)
  return true
}

export function seekIn(project: EditorProject | undefined, scene: string, time: number): void {
  project?.setSceneId(scene)
  project?.setTime(time)
}

/** How people know an element that an agent named: by its name, by a word that somebody wrote as its id, or by what it is. */
export function nameIn(project: EditorProject | undefined, id: string): string {
  const node = project && nodeWithId(project, id)
  if (node?.props.name) return String(node.props.name)
  if (!isMadeUp(id)) return id
  if (!node) return "part of the film"
  return node.tag === "scene" ? "the scene" : displayName(node)
}

function nodeWithId({ mount }: EditorProject, id: string): SceneNode | undefined {
  for (const node of mount()?.world.root.walk() ?? []) if (node.id === id) return node
  return undefined
}
