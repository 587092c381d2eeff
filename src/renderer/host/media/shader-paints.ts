// Shader paints and colour grades of one mount, on the page's one GPU device. Without a graphics card the processor grades.

import { keyframed } from "../../../runtime/animation/keyframes"
import type { ShaderFrame, ShaderOutput } from "../../../runtime/draw/media-provider"
import type { SceneNode } from "../../../runtime/scene/node"
import { wgslOf } from "../../../runtime/shader/gpu-paints"
import { packUniforms, uniformsOf } from "../../../runtime/shader/uniforms"
import { Failure } from "../../../shared/failure"
import { bridge } from "../bridge"
import { cardKnown, type GradedFilm, gradeOnProcessor, runsOnProcessor } from "../shaders/processor-grades"
import { shaderProgram, shaderState } from "../shaders/programs"
import { runShader, shadersSettled } from "../shaders/shader-runner"

/** The values of a colour grade in one frame; nothing for other paints. */
const gradeAt = (paint: SceneNode, time: number) => (paint.tag === "colorGrade" ? keyframed(paint, time) : undefined)

const sourceOf = ({ tag, props }: SceneNode) => wgslOf(tag, props)

export class ShaderPaints {
  /** Why paints can't draw, by node. */
  readonly #failures = new Map<number, string>()

  constructor(private readonly redraw: () => void) {}

  /** The paint's picture of this frame; null while it can't be made. */
  run(paint: SceneNode, frame: ShaderFrame): ShaderOutput | null {
    const grade = gradeAt(paint, frame.sourceTime)
    if (grade) {
      const isHere = runsOnProcessor(grade)
      if (isHere === undefined) {
        cardKnown().then(this.redraw)
        return null
      }
      if (isHere) {
        if (this.#failures.delete(paint.uid)) this.redraw()
        return gradeOnProcessor(frame, grade)
      }
    }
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

  /** As `run`, but what can't be drawn ends the frame. `film` is all that the frame shows so far. */
  runExactly(paint: SceneNode, frame: ShaderFrame, film?: GradedFilm): ShaderOutput {
    const grade = gradeAt(paint, frame.sourceTime)
    if (grade && runsOnProcessor(grade)) return gradeOnProcessor(frame, grade, film)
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

  /** Waits until the paint can draw its frame at `time`, in seconds of its holder's source. */
  async prepare(paint: SceneNode, time: number): Promise<void> {
    const grade = gradeAt(paint, time)
    if (grade) {
      await cardKnown()
      if (runsOnProcessor(grade)) return
    }
    await shaderProgram(sourceOf(paint)).catch((error: Error) => {
      throw failureOf(paint, error.message)
    })
  }

  /** Why the paint wouldn't draw at its start. */
  async problem(paint: SceneNode): Promise<string | null> {
    try {
      await cardKnown()
      const grade = gradeAt(paint, 0)
      if (grade && runsOnProcessor(grade)) return null
      const { bindings } = await shaderProgram(sourceOf(paint))
      // A grade takes all values.
      if (!grade) packUniforms(bindings, uniformsOf(keyframed(paint, 0)))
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
