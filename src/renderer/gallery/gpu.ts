// What a gallery entry needs for paints that run on the GPU: spread it into the entry.

import type { SceneNode } from "../../runtime/scene/node"
import { GPU_PAINT_TAGS, wgslOf } from "../../runtime/shader/gpu-paints"
import { shaderProgram, shaderState } from "../host/shaders/programs"
import { runShader } from "../host/shaders/shader-runner"
import type { Entry } from "./entry"

const sourceOf = ({ tag, props }: SceneNode) => wgslOf(tag, props)

export const onGpu: Pick<Entry, "prepare" | "media"> = {
  async prepare(scene) {
    const paints = [...scene.walk()].filter(({ tag }) => GPU_PAINT_TAGS.has(tag))
    // What doesn't compile says so in its picture.
    await Promise.allSettled(paints.map((paint) => shaderProgram(sourceOf(paint))))
  },
  media: {
    shader(paint, frame) {
      const state = shaderState(sourceOf(paint))
      return state && !("error" in state) ? runShader(state, frame) : null
    },
    shaderError(paint) {
      const state = shaderState(sourceOf(paint))
      return state && "error" in state ? state.error : null
    },
  },
}
