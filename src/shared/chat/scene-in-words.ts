import { isMadeUp } from "../source/element-id"
import type { ViewerContext } from "./chat"

/** How a request to an agent names a scene: people know its name, and tools take its id. */
export const sceneInWords = (id: string, name?: unknown) => (name ? `"${name}" (id ${id})` : `"${id}"`)

/** What a chat calls the scene that it sees. A scene without a name goes by its id, which may be nobody's word. */
export function seenScene({
  sceneId,
  sceneName,
  projectName,
}: Pick<ViewerContext, "sceneId" | "sceneName" | "projectName">): string {
  const isKnown = sceneName && !(sceneName === sceneId && isMadeUp(sceneName))
  return (isKnown && sceneName) || projectName || "Scene"
}
