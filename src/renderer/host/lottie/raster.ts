// Draws Lottie animations to pixels on the CPU: the same on every machine, and at once, so that a frame is a plain
// function of its time.

import type { CanvasKit, MallocObj, ManagedSkottieAnimation, Surface } from "canvaskit-wasm"
import { within } from "../../../shared/within"

export type LottieAnimation = ManagedSkottieAnimation

/** An animation's images and fonts by the names that its file gives them. */
export type LottieAssets = Record<string, ArrayBuffer>

const LOAD_TIMEOUT_MS = 60_000

let started: Promise<LottieRaster> | undefined

/** The page's one raster. Its library is large and few projects need it, so the first use loads it. */
export function lottieRaster(): Promise<LottieRaster> {
  started ??= start().catch((error) => {
    started = undefined
    throw error
  })
  return started
}

async function start(): Promise<LottieRaster> {
  const library = await within(LOAD_TIMEOUT_MS, loadLibrary(), () => {
    throw new Error("The Lottie renderer took over a minute to start; try again once the machine is less busy.")
  })
  return new LottieRaster(library)
}

declare global {
  var CanvasKitInit: typeof import("canvaskit-wasm").default | undefined
}

async function loadLibrary(): Promise<CanvasKit> {
  if (!globalThis.CanvasKitInit) await runScript("assets/canvaskit.js")
  return globalThis.CanvasKitInit!({ locateFile: (file) => `assets/${file}` })
}

function runScript(address: string): Promise<void> {
  const script = document.createElement("script")
  script.src = address
  return new Promise<void>((resolve, fail) => {
    script.onload = () => resolve()
    script.onerror = () => fail(new Error("The Lottie renderer is missing from the app; install Pelmor again."))
    document.head.append(script)
  }).finally(() => script.remove())
}

export class LottieRaster {
  /** Both only grow: a scene that mixes sizes would otherwise make new ones on every draw. */
  #surface: { canvas: Surface; width: number; height: number } | undefined
  #buffer: MallocObj | undefined

  constructor(private readonly library: CanvasKit) {}

  /** The caller deletes the animation. */
  open(text: string, assets: LottieAssets): LottieAnimation {
    // The library answers with null for a file that it can't build, whatever its types say.
    const animation: LottieAnimation | null = this.library.MakeManagedAnimation(text, assets)
    if (animation) return animation
    throw new Error(
      "Skottie could not build this animation. Export it again from its source, or simplify the layers it uses.",
    )
  }

  /**
   * The frame, which may lie between two, stretched to that size: straight RGBA in the library's memory. Copy it
   * before the next call.
   */
  pixels(animation: LottieAnimation, frame: number, width: number, height: number): Uint8Array<ArrayBuffer> {
    const surface = this.#surfaceFor(width, height)
    const [artWidth, artHeight] = animation.size() as unknown as [number, number]
    const canvas = surface.getCanvas()
    canvas.save()
    canvas.clipRect(this.library.LTRBRect(0, 0, width, height), this.library.ClipOp.Intersect, false)
    canvas.clear(this.library.TRANSPARENT)
    canvas.scale(width / artWidth, height / artHeight)
    animation.seekFrame(frame)
    animation.render(canvas, this.library.LTRBRect(0, 0, artWidth, artHeight))
    canvas.restore()
    surface.flush()
    const { ColorType, AlphaType, ColorSpace } = this.library
    const layout = { colorType: ColorType.RGBA_8888, alphaType: AlphaType.Unpremul, colorSpace: ColorSpace.SRGB }
    const bytes = width * height * 4
    const read = canvas.readPixels(0, 0, { ...layout, width, height }, this.#bufferFor(bytes), width * 4)
    if (!read) throw new Error("The Lottie frame could not be read back from its surface.")
    return (read as Uint8Array<ArrayBuffer>).subarray(0, bytes)
  }

  #surfaceFor(width: number, height: number): Surface {
    const last = this.#surface
    if (last && last.width >= width && last.height >= height) return last.canvas
    const size = { width: Math.max(width, last?.width ?? 0), height: Math.max(height, last?.height ?? 0) }
    last?.canvas.delete()
    this.#surface = undefined
    const canvas = this.library.MakeSurface(size.width, size.height)
    if (!canvas) {
      throw new Error(`A ${width}×${height} Lottie surface could not be allocated; lower the export resolution.`)
    }
    this.#surface = { canvas, ...size }
    return canvas
  }

  #bufferFor(bytes: number): MallocObj {
    if (!this.#buffer || this.#buffer.length < bytes) {
      if (this.#buffer) this.library.Free(this.#buffer)
      this.#buffer = this.library.Malloc(Uint8Array, bytes)
    }
    return this.#buffer
  }
}
