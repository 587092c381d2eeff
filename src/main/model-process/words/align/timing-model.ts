/*
 * Builds one wav2vec2 session per models folder, kept through `Loaded`, and pairs it with the
 * labels from the same folder's vocabulary. The returned `run` turns samples into logits with
 * their frame and label counts, so `labels` and `run` belong together.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { InferenceSession, Tensor } from "onnxruntime-node"
import { WAV2VEC2 } from "../../../models/manifests"
import { Loaded, ON_PROCESSOR } from "../../loaded"
import { labelsFromVocab } from "./align-emissions"
import type { ModelRunner } from "./emissions"

interface TimingModel {
  labels: string[]
  run: ModelRunner
}

const loaded = new Loaded<TimingModel>()

/** The model that hears when each letter is said. */
export const timingModel = (models: string) => loaded.get(models, () => load(join(models, WAV2VEC2.id)))

async function load(folder: string): Promise<TimingModel> {
  const [session, vocab] = await Promise.all([
    InferenceSession.create(join(folder, "model_quantized.onnx"), { intraOpNumThreads: ON_PROCESSOR.numThreads }),
    readFile(join(folder, "vocab.json"), "utf8"),
  ])
  const run: ModelRunner = async (samples) => {
    const { logits } = await session.run({ input_values: new Tensor("float32", samples, [1, samples.length]) })
    // The empty fallback lets a missing output pass the destructuring and reach the check below,
    // which then makes the two counts certain.
    const [, frames, labelCount] = logits?.dims ?? []
    if (logits?.dims.length !== 3) throw new Error("wav2vec2 returned no logits.")
    return { logits: logits.data as Float32Array, frames: frames!, labelCount: labelCount! }
  }
  return { labels: labelsFromVocab(JSON.parse(vocab)), run }
}
