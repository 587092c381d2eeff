/*
 * Hands frames and search texts to the model process and gives back its answers as they come. None
 * of these calls prepares a model by itself, so indexing and search await prepare before they ask
 * for vectors. Preparing goes through the model store instead, where a rejection is passed to
 * setUpFailure with the name of the feature.
 */
import type { ModelProcess } from "../model-process/model-process"
import { FOOTAGE, YUNET } from "../models/manifests"
import { type Models, setUpFailure } from "../models/models"
import type { Embedder } from "./embedder"
import type { FaceFinder } from "./faces/face-finder"

/** The models that look at frames. They run in the process of all models, which take turns there. */
export class FrameModels implements Embedder, FaceFinder {
  constructor(
    private readonly uses: { modelProcess: Pick<ModelProcess, "call">; models: Pick<Models, "dir" | "prepare"> },
  ) {}

  async prepare(signal?: AbortSignal): Promise<void> {
    await this.uses.models.prepare(FOOTAGE, signal).catch(setUpFailure("footage search"))
  }

  /**
   * The pictures lie back to back in rgb. Callers divide the length of the result by count to get
   * the size of one vector.
   */
  images(rgb: Uint8Array, count: number, signal?: AbortSignal) {
    return this.uses.modelProcess.call("embed-frames", { models: this.uses.models.dir, rgb, count }, { signal })
  }

  text(query: string, signal?: AbortSignal) {
    return this.uses.modelProcess.call("embed-text", { models: this.uses.models.dir, text: query }, { signal })
  }

  async prepareFaces(signal?: AbortSignal): Promise<void> {
    await this.uses.models.prepare(YUNET, signal).catch(setUpFailure("face detection"))
  }

  detectFaces(rgb: Uint8Array, count: number, scale: number, signal?: AbortSignal) {
    return this.uses.modelProcess.call("detect-faces", { models: this.uses.models.dir, rgb, count, scale }, { signal })
  }
}
