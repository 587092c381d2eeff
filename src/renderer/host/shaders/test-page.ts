// The page in which the runner is tested, on a real GPU device.

import { GRADE_WGSL } from "../../../runtime/grade/pass"
import { gradePixel } from "../../../runtime/grade/pixel"
import type { Rgb } from "../../../runtime/grade/rgb"
import { gradeUniforms } from "../../../runtime/grade/uniforms"
import { gradeValues } from "../../../runtime/grade/values"
import type { Props } from "../../../runtime/scene/node"
import { shaderProgram, shaderState } from "./programs"
import { runShader, shadersSettled } from "./shader-runner"

export interface Picture {
  width: number
  height: number
  /** Red, green, blue and alpha of each pixel, up to 255. */
  data: number[]
}

const CLOCK = { time: 1, sourceTime: 2, duration: 4 }

export const shaderPage = {
  /** What a source makes of a picture. It is copied at once, and nobody waits for the GPU. */
  async run(wgsl: string, { width, height, data }: Picture, uniforms: Record<string, unknown> = {}): Promise<number[]> {
    const program = await shaderProgram(wgsl)
    const source = new OffscreenCanvas(width, height)
    if (width > 0) source.getContext("2d")!.putImageData(new ImageData(Uint8ClampedArray.from(data), width), 0, 0)
    const copy = new OffscreenCanvas(width, height).getContext("2d")!
    copy.drawImage(runShader(program, { ...CLOCK, width, height, source, uniforms }), 0, 0)
    return Array.from(copy.getImageData(0, 0, width, height).data)
  },

  /** Runs many programs in one task, as a frame does. Each gives its own number, which comes back as red. */
  async runAll(count: number): Promise<number[]> {
    const sources = Array.from(
      { length: count },
      (_, i) =>
        `@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f { return vec4f(${i}.0 / 255.0, 0, 0, 1); }`,
    )
    const programs = await Promise.all(sources.map(shaderProgram))
    const copy = new OffscreenCanvas(count, 1).getContext("2d")!
    for (const [i, program] of programs.entries()) {
      const source = new OffscreenCanvas(1 + (i % 3), 1)
      source.getContext("2d")
      copy.drawImage(runShader(program, { ...CLOCK, width: source.width, height: 1, source, uniforms: {} }), i, 0)
    }
    await shadersSettled()
    return Array.from(copy.getImageData(0, 0, count, 1).data).filter((_, i) => i % 4 === 0)
  },

  settled: () => shadersSettled(),

  /** "ready", "compiling" or the sentence of a failure. */
  state(wgsl: unknown): string {
    const state = shaderState(wgsl)
    return state === null ? "compiling" : "error" in state ? state.error : "ready"
  },

  async loseDevice(wgsl: string): Promise<void> {
    const { device } = (await shaderProgram(wgsl)).gpu
    device.destroy()
    await device.lost
  },

  /** Makes the GPU refuse each run of the program from here on. */
  async breakUniforms(wgsl: string): Promise<void> {
    for (const buffer of (await shaderProgram(wgsl)).buffers) buffer.destroy()
  },

  /** Changes the machine: its GPU, its clock, and whether long waits are over at once. */
  pretend({ gpu, msLater = 0, isSlow }: { gpu?: "none" | "silent"; msLater?: number; isSlow?: boolean }): void {
    const answers = { none: undefined, silent: { requestAdapter: () => new Promise(() => {}) } }
    if (gpu) Object.defineProperty(navigator, "gpu", { value: answers[gpu], configurable: true })
    else Reflect.deleteProperty(navigator, "gpu")
    const { now } = Performance.prototype
    performance.now = () => now.call(performance) + msLater
    globalThis.setTimeout = ((run: () => void, ms: number) =>
      patience(run, isSlow && ms >= 10_000 ? 0 : ms)) as typeof setTimeout
  },

  /** How far the GPU's pixels are from those of the reference arithmetic: the largest difference of a channel, of 255. */
  async gradeDifference(props: Props, picture: Picture): Promise<number> {
    const { width, height, data } = picture
    const graded = await shaderPage.run(GRADE_WGSL, picture, gradeUniforms(props))
    const values = gradeValues(props)
    let worst = 0
    for (let i = 0; i < width * height; i++) {
      const color = data.slice(4 * i, 4 * i + 3).map((value) => value / 255) as unknown as Rgb
      const [u, v] = [((i % width) + 0.5) / width, (Math.floor(i / width) + 0.5) / height]
      const expected = gradePixel(values, color, u, v, width / height)
      worst = Math.max(worst, ...expected.map((value, channel) => Math.abs(value * 255 - graded[4 * i + channel]!)))
    }
    return worst
  },
}

const patience = globalThis.setTimeout.bind(globalThis)

Object.assign(globalThis, { page: shaderPage })
