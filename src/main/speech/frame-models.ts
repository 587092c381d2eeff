import type { Embedder } from "../footage/embedder"
import type { FaceFinder } from "../footage/faces/face-finder"
import { FOOTAGE, YUNET } from "../models/manifests"
import { setUpFailure, type TranscriberUses } from "./transcriber"

/** The models that look at frames. They run in the host that speech has, so that all models take turns. */
export class FrameModels implements Embedder, FaceFinder {
  constructor(private readonly uses: Pick<TranscriberUses, "dir" | "host" | "preparer">) {}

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
