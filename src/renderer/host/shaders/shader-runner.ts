// Runs shader paints and colour grades over what is drawn beneath them. A run waits for nothing, so that drawing can copy
// its picture at once: programs are compiled before, and the GPU's complaints are heard after the frame.

import type { ShaderFrame } from "../../../runtime/draw/media-provider"
import { packInput } from "../../../runtime/shader/prelude"
import { packUniforms } from "../../../runtime/shader/uniforms"
import { Failure } from "../../../shared/failure"
import { within } from "../../../shared/within"
import type { Program } from "./compile"
import { type Gpu, giveUp } from "./gpu"
import { follow } from "./gpu-work"
import { isCurrent } from "./programs"

const SETTLE_TIMEOUT_MS = 30_000

/** What was run since anyone last waited for it. */
interface Runs {
  gpus: Set<Gpu>
  /** What the GPU says against the first run that it refused. */
  refusal: Promise<string | undefined>
}

let runs = noRuns()

/**
 * Draws a frame, and gives a canvas that holds it until the next run or the end of the current task. Throws a sentence
 * for uniforms that the program can't take; what the GPU finds wrong shows in `shadersSettled`.
 */
export function runShader(program: Program, frame: ShaderFrame): OffscreenCanvas {
  const uniforms = packUniforms(program.bindings, frame.uniforms)
  const { gpu } = program
  const { device, canvas } = gpu
  if (canvas.width !== frame.width) canvas.width = frame.width
  if (canvas.height !== frame.height) canvas.height = frame.height
  device.pushErrorScope("validation")
  let refusal: Promise<string | undefined>
  try {
    draw(program, frame, uniforms)
  } finally {
    refusal = device.popErrorScope().then(
      (error) => error?.message,
      () => undefined,
    )
  }
  follow(program.source, device)
  runs.gpus.add(gpu)
  runs.refusal = firstOf(runs.refusal, refusal)
  return canvas
}

function draw({ gpu, pipeline, buffers, uniforms }: Program, frame: ShaderFrame, values: ArrayBuffer[]): void {
  const { device, context, input } = gpu
  const { queue } = device
  const { texture, group } = beneath(gpu, frame.width, frame.height)
  queue.copyExternalImageToTexture({ source: frame.source }, { texture }, [frame.width, frame.height])
  queue.writeBuffer(input, 0, packInput(frame))
  for (const [i, bytes] of values.entries()) queue.writeBuffer(buffers[i]!, 0, bytes)
  const encoder = device.createCommandEncoder()
  const view = context.getCurrentTexture().createView()
  const pass = encoder.beginRenderPass({ colorAttachments: [{ view, loadOp: "clear", storeOp: "store" }] })
  pass.setPipeline(pipeline)
  pass.setBindGroup(0, group)
  pass.setBindGroup(1, uniforms)
  pass.draw(3)
  pass.end()
  queue.submit([encoder.finish()])
}

/** Where the pixels beneath go, and how shaders get at them. */
function beneath(gpu: Gpu, width: number, height: number): NonNullable<Gpu["beneath"]> {
  const { device, frameLayout, input, sampler } = gpu
  const known = gpu.beneath
  if (known?.texture.width === width && known.texture.height === height) return known
  known?.texture.destroy()
  const texture = device.createTexture({
    size: [width, height],
    format: "rgba8unorm",
    // Browsers copy a canvas into a texture by drawing it.
    usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST | GPUTextureUsage.RENDER_ATTACHMENT,
  })
  const group = device.createBindGroup({
    layout: frameLayout,
    entries: [
      { binding: 0, resource: { buffer: input } },
      { binding: 1, resource: texture.createView() },
      { binding: 2, resource: sampler },
    ],
  })
  gpu.beneath = { texture, group }
  return gpu.beneath
}

/** Waits until the GPU has done all that was run since the last call. Rejects with a sentence when any of it failed. */
export async function shadersSettled(): Promise<void> {
  const { gpus, refusal } = runs
  runs = noRuns()
  if (gpus.size === 0) return
  const [refused] = await within(
    SETTLE_TIMEOUT_MS,
    Promise.all([refusal, ...Array.from(gpus, finish)]),
    giveUp("The GPU did not finish the shader's frame in time; simplify the shader or try again."),
  )
  if (refused) throw new Failure("failed", `The shader's frame failed on the GPU: ${refused}.`)
}

/** Fails where the device goes away before its work is done. The page hears of that a moment later. */
async function finish(gpu: Gpu): Promise<void> {
  const hasEnded = await gpu.device.queue.onSubmittedWorkDone().then(
    () => true,
    () => false,
  )
  if (hasEnded && isCurrent(gpu)) return
  throw new Failure("unavailable", `The shader's frame was not finished: ${await gpu.loss}. Run this again.`)
}

function noRuns(): Runs {
  return { gpus: new Set(), refusal: Promise.resolve(undefined) }
}

async function firstOf(earlier: Runs["refusal"], later: Runs["refusal"]): Promise<string | undefined> {
  return (await earlier) ?? later
}
