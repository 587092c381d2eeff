// Shader paints and colour grades of one mount, on the page's one GPU device.

import type { ShaderFrame } from "../../../runtime/draw/media-provider"
import type { SceneNode } from "../../../runtime/scene/node"
import { wgslOf } from "../../../runtime/shader/gpu-paints"
import { packUniforms, type UniformValues } from "../../../runtime/shader/uniforms"
import { Failure } from "../../../shared/failure"
import { bridge } from "../bridge"
import { shaderProgram, shaderState } from "../shaders/programs"
import { runShader, shadersSettled } from "../shaders/shader-runner"

const sourceOf = ({ tag, props }: SceneNode) => wgslOf(tag, props)

export class ShaderPaints {
  /** Why paints can't draw, by node. */
  readonly #failures = new Map<number, string>()

  constructor(private readonly redraw: () => void) {}

  /** The paint's picture of this frame; null while it can't be made. */
  run(paint: SceneNode, frame: ShaderFrame): CanvasImageSource | null {
    const state = shaderState(sourceOf(paint))
    if (!state) {
      shaderProgram(sourceOf(paint)).then(this.redraw, this.redraw)
      return null
    }
    if ("error" in state) {
      this.#fail(paint, state.error)
      return null
    }
    try {
      const picture = runShader(state, frame)
      this.#watch(paint)
      return picture
    } catch (error) {
      this.#fail(paint, (error as Error).message)
      return null
    }
  }

  /** As `run`, but what can't be drawn ends the frame. */
  runExactly(paint: SceneNode, frame: ShaderFrame): CanvasImageSource {
    const state = shaderState(sourceOf(paint))
    if (!state || "error" in state) throw failureOf(paint, state?.error ?? "its program was not compiled")
    try {
      return runShader(state, frame)
    } catch (error) {
      throw failureOf(paint, (error as Error).message)
    }
  }

  error(paint: SceneNode): string | null {
    return this.#failures.get(paint.uid) ?? null
  }

  async prepare(paint: SceneNode): Promise<void> {
    await shaderProgram(sourceOf(paint)).catch((error: Error) => {
      throw failureOf(paint, error.message)
    })
  }

  /** Why the paint wouldn't draw with these values. */
  async problem(paint: SceneNode, uniforms: UniformValues): Promise<string | null> {
    try {
      packUniforms((await shaderProgram(sourceOf(paint))).bindings, uniforms)
      return null
    } catch (error) {
      return (error as Error).message
    }
  }

  prune(isGone: (uid: number) => boolean): void {
    for (const uid of this.#failures.keys()) if (isGone(uid)) this.#failures.delete(uid)
  }

  #watched: Set<SceneNode> | undefined

  /** What the GPU finds wrong shows only after the frame; it doesn't say which of the frame's paints it means. */
  #watch(paint: SceneNode): void {
    if (this.#watched) {
      this.#watched.add(paint)
      return
    }
    const paints = new Set([paint])
    this.#watched = paints
    queueMicrotask(async () => {
      this.#watched = undefined
      const error = await shadersSettled().then(
        () => undefined,
        (error: Error) => error.message,
      )
      for (const each of paints) {
        if (error !== undefined) this.#fail(each, error)
        else if (this.#failures.delete(each.uid)) this.redraw()
      }
    })
  }

  #fail(paint: SceneNode, error: string): void {
    if (this.#failures.get(paint.uid) === error) return
    this.#failures.set(paint.uid, error)
    bridge.invoke("app:log", "warn", `[shader] ${failureOf(paint, error).message}`).catch(() => {})
    this.redraw()
  }
}

function failureOf({ tag, source }: SceneNode, why: string): Failure {
  return new Failure("failed", `<${tag}>${source ? ` ${source}` : ""}: ${why}`)
}
