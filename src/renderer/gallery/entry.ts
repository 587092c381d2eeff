import type { MediaProvider } from "../../runtime/draw/media-provider"
import type { Props, SceneNode } from "../../runtime/scene/node"

export interface Entry {
  /** Names the file, too. */
  name: string
  /** What the scene holds. It is asked for in the page, where canvases are. */
  nodes: () => SceneNode[]
  /** Props of the scene, over a plain dark one. */
  scene?: Props
  /** Seconds of the scene; 1 unless it says otherwise. */
  time?: number
  /** Device pixels for one pixel of the scene. */
  scale?: number
  /** What the provider does differently here. */
  media?: Partial<MediaProvider>
  /** Waits for what must load before the picture is drawn. */
  prepare?: (scene: SceneNode) => Promise<unknown>
  isReference?: boolean
}
