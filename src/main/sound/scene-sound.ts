import type { AudioClip } from "../../shared/export/plan"
import type { Worker } from "../windows/worker"

/**
 * Everything that is heard in a scene, whatever its work area. Of a clip that is cut, or that stands in a loop or a
 * component, there are several parts.
 */
export async function sceneSound(
  worker: Worker,
  projectId: string,
  scene: string,
  signal: AbortSignal,
): Promise<{ clips: AudioClip[]; duration: number }> {
  return worker.ask("scene-sound", { projectId, id: scene }, signal)
}

/** Whether a clip is meant by an id, as the source writes it, or by its address. */
export const isNamed = ({ source }: AudioClip, name: string) => source === name || source?.endsWith(`:${name}`) === true
