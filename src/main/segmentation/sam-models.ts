import { join } from "node:path"
import { invalidInput } from "../../shared/failure"
import { type ModelManifest, SAM2_BASE, SAM2_LARGE, SAM2_SMALL, SAM2_TINY } from "../models/manifests"

export const MODEL_IDS = ["tiny", "small", "base-plus", "large"] as const
export type ModelId = (typeof MODEL_IDS)[number]

interface SamModel {
  id: ModelId
  manifest: ModelManifest
  /** The side of the square that it sees. */
  imageSize: number
}

/** The larger the model, the finer its masks and the longer they take. */
export const SAM_MODELS: readonly SamModel[] = [
  { id: "tiny", manifest: SAM2_TINY, imageSize: 512 },
  { id: "small", manifest: SAM2_SMALL, imageSize: 1024 },
  { id: "base-plus", manifest: SAM2_BASE, imageSize: 1024 },
  { id: "large", manifest: SAM2_LARGE, imageSize: 1024 },
]

export function samModel(id: ModelId): SamModel {
  const model = SAM_MODELS.find((model) => model.id === id)
  if (!model) throw invalidInput(`There is no SAM 2.1 model ${id}`)
  return model
}

/** The files of a model in its folder, by what each is for. */
export const samFiles = (folder: string) => ({
  constants: join(folder, "constants.json"),
  visionEncoder: join(folder, "onnx/vision_encoder.onnx"),
  maskDecoder: join(folder, "onnx/mask_decoder.onnx"),
  memoryEncoder: join(folder, "onnx/memory_encoder.onnx"),
  memoryAttention: join(folder, "onnx/memory_attention.onnx"),
  pointerTpos: join(folder, "onnx/pointer_tpos.onnx"),
})
