import type { ModelHost } from "../model-host/model-host"
import { FOOTAGE, YUNET } from "../models/manifests"
import { type Preparer, setUpFailure } from "../models/preparer"
import type { Embedder } from "./embedder"
import type { FaceFinder } from "./faces/face-finder"

/** The models that look at frames. They run in the host of all models, which take turns there. */
export class FrameModels implements Embedder, FaceFinder {
  /** `dir` has a folder for each model. */
  constructor(
    private readonly uses: { dir: string; host: Pick<ModelHost, "call">; preparer: Pick<Preparer, "prepare"> },
  ) {}

  async prepare(signal?: AbortSignal): Promise<void> {
    await this.uses.preparer.prepare(FOOTAGE, signal).catch(setUpFailure("footage search"))
  }

  images(rgb: Uint8Array, count: number, signal?: AbortSignal) {
    return this.uses.host.call("embed-frames", { models: this.uses.dir, rgb, count }, { signal })
  }

  text(query: string, signal?: AbortSignal) {
    return this.uses.host.call("embed-text", { models: this.uses.dir, text: query }, { signal })
  }

  async prepareFaces(signal?: AbortSignal): Promise<void> {
    await this.uses.preparer.prepare(YUNET, signal).catch(setUpFailure("face detection"))
  }

  detectFaces(rgb: Uint8Array, count: number, scale: number, signal?: AbortSignal) {
    return this.uses.host.call("detect-faces", { models: this.uses.dir, rgb, count, scale }, { signal })
  }
}
