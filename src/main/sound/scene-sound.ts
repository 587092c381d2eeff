import type { AudioClip } from "../../shared/export/plan"
import { Failure } from "../../shared/failure"
import { splitDrawn } from "../../shared/source/address"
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
export function isNamed({ source = "" }: AudioClip, name: string): boolean {
  const { written } = splitDrawn(source)
  return source === name || written === name || written.endsWith(`:${name}`)
}

/** For a clip that the person or somebody else edited while a tool planned its own edit of it. */
export const changedMeanwhile = (clip: string) =>
  new Failure("conflict", `"${clip}" was edited meanwhile, so nothing was written. Call again.`)
