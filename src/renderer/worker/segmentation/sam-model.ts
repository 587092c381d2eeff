import type { Backend, SamDevice, SamModelFiles } from "../../../shared/worker/masks"
import { bridge } from "../../host/bridge"
import { mediaUrl } from "../../host/media-url"
import type { SamAnswer, SamCall, SamMethods } from "./model/sam-thread"

type Ask = <Name extends keyof SamMethods>(
  method: Name,
  ...values: Parameters<SamMethods[Name]>
) => Promise<Awaited<ReturnType<SamMethods[Name]>>>

/** A model at work in a thread of its own. It ends with the thread: nothing else gives all of its memory back. */
export class SamModel {
  /** The sides of the frames that it takes, and of its masks. */
  readonly frameSide: number
  readonly grid: number
  readonly #thread = new Worker("sam-thread.js", { type: "module" })
  readonly #waiting: { resolve(value: never): void; fail(error: Error): void }[] = []

  private constructor(
    readonly spec: SamModelFiles,
    readonly backend: Backend,
  ) {
    this.frameSide = spec.imageSize
    this.grid = spec.imageSize / 4
    this.#thread.onmessage = ({ data }: MessageEvent<SamAnswer>) => {
      const asked = this.#waiting.shift()
      if ("error" in data) asked?.fail(new Error(data.error))
      else asked?.resolve(data.value as never)
    }
    this.#thread.onerror = ({ message }) => this.#fail(message || "The thread of the model could not start.")
  }

  static async open(spec: SamModelFiles): Promise<SamModel> {
    const backend = spec.backend ?? (await samBackend())
    if (backend === "wasm") return SamModel.#openOn(spec, backend)
    try {
      return await SamModel.#openOn(spec, backend)
    } catch (error) {
      const warning = `SAM could not start on WebGPU, so it will run on the CPU: ${(error as Error).message}`
      bridge.invoke("app:log", "warn", warning, "worker").catch(() => {})
      return SamModel.#openOn(spec, "wasm")
    }
  }

  static async #openOn(spec: SamModelFiles, backend: Backend): Promise<SamModel> {
    const model = new SamModel(spec, backend)
    const files = Object.entries(spec.files).map(([file, path]) => [file, { path, url: mediaUrl(path) }])
    try {
      await model.ask("open", { imageSize: spec.imageSize, files: Object.fromEntries(files) }, backend)
      return model
    } catch (error) {
      model.close()
      throw error
    }
  }

  /** One call after the other: answers come in the order of the questions. */
  readonly ask: Ask = (method, ...values) => {
    this.#thread.postMessage({ method, values } satisfies SamCall)
    return new Promise((resolve, fail) => this.#waiting.push({ resolve, fail }))
  }

  close(): void {
    this.#thread.terminate()
    this.#fail("The model was closed.")
  }

  #fail(why: string): void {
    for (const { fail } of this.#waiting.splice(0)) fail(new Error(why))
  }
}

/** What this page has to run models on. */
export async function samInfo(): Promise<SamDevice> {
  const adapter = await navigator.gpu?.requestAdapter({ powerPreference: "high-performance" }).catch(() => null)
  const f16 = adapter?.features.has("shader-f16") ?? false
  // A card that is only imitated takes a minute for a frame, and the graphs are in half precision.
  const backend: Backend = adapter && f16 && !adapter.info.isFallbackAdapter ? "webgpu" : "wasm"
  return {
    webgpu: navigator.gpu !== undefined,
    adapter: adapter ? { vendor: adapter.info.vendor, architecture: adapter.info.architecture, f16 } : null,
    backend,
  }
}

const samBackend = async () => (await samInfo()).backend
