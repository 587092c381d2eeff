import type { Face } from "../../model-process/frames/yunet"

/** The model that finds faces in frames. */
export interface FaceFinder {
  /** Downloads the model where it is missing. */
  prepareFaces(signal?: AbortSignal): Promise<void>
  /** The faces in each frame, which `letterbox` has fitted at this scale. */
  detectFaces(rgb: Uint8Array, count: number, scale: number, signal?: AbortSignal): Promise<Face[][]>
}
