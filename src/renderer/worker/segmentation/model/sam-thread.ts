// The thread that the model runs in: on the page's own, exports and captures would wait for each frame.

import { env } from "onnxruntime-web/webgpu"
import { quantizeField } from "../../../../shared/mask/field"
import type { MaskFrame } from "../../../../shared/mask/mask-file"
import type { Backend } from "../../../../shared/worker/masks"
import { Sam2, type SamFiles, type SegmentResult } from "./sam2"

/**
 * Set by `open`, which has to finish before any other method is called.
 */
let model: Sam2

const METHODS = {
  async open(files: SamFiles, backend: Backend): Promise<void> {
    env.wasm.wasmPaths = new URL("assets/", location.href).href
    // Threads of WebAssembly share their memory, so without SharedArrayBuffer there can be just
    // one.
    env.wasm.numThreads = typeof SharedArrayBuffer === "undefined" ? 1 : Math.min(4, navigator.hardwareConcurrency)
    model = await Sam2.load(files, backend)
    // A card that lacks something opens all the same, and fails with its first frame.
    if (backend === "webgpu") {
      // A blank frame goes through the encoder and the decoder, so that a failure rejects `open`
      // while the caller can still turn to the CPU. The features it leaves behind are then
      // released.
      await model.preview([{ x: 0.5, y: 0.5, label: 1 }], new Uint8Array(4 * files.imageSize ** 2))
      model.release()
    }
  },
  seed: async (...values: Parameters<Sam2["seed"]>) => quantized(await model.seed(...values)),
  preview: async (...values: Parameters<Sam2["preview"]>) => quantized(await model.preview(...values)),
  track: async (...values: Parameters<Sam2["track"]>) => quantized(await model.track(...values)),
  rewind: () => model.rewind(),
  release: () => model.release(),
}

/**
 * Swaps the float logits for their quantized field and passes score and iou on unchanged.
 */
const quantized = ({ logits, ...result }: SegmentResult): MaskFrame => ({ field: quantizeField(logits), ...result })

export type SamMethods = typeof METHODS
export interface SamCall {
  method: keyof SamMethods
  values: unknown[]
}
export type SamAnswer = { value: unknown } | { error: string }

// Answers carry no number of their own: `SamModel` pairs them with its questions by order. So a
// failure has to be answered too, as text, or its question would stay in the queue and take the
// next answer.
self.onmessage = async ({ data: { method, values } }: MessageEvent<SamCall>) => {
  const answer = async (): Promise<SamAnswer> => {
    try {
      return { value: await (METHODS[method] as (...values: unknown[]) => unknown)(...values) }
    } catch (error) {
      return { error: (error as Error)?.message ?? String(error) }
    }
  }
  postMessage(await answer())
}
