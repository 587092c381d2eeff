import { Failure } from "../../shared/failure"
import { reasonOf } from "../../shared/text/plain-words"

/** The model that puts pictures and words into one space: what belongs together points the same way. */
export interface Embedder {
  /** Downloads the model where it is missing. */
  prepare(signal?: AbortSignal): Promise<void>
  /** A vector of length 1 for each frame of `FRAME_SIZE`, one behind the other as the frames are. */
  images(rgb: Uint8Array, count: number, signal?: AbortSignal): Promise<Float32Array>
  text(query: string, signal?: AbortSignal): Promise<Float32Array>
}

/** Says of a failure that the model is to blame, and what to do. */
export const modelFailure = (next: string) => (error: Error) => {
  const code = error instanceof Failure ? error.code : "failed"
  if (code === "canceled") throw error
  throw new Failure(code, `The footage model failed (${reasonOf(error)}). ${next}`)
}
