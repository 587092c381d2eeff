// From an author's source to a program that the GPU runs.

import { authorLine, FRAGMENT_ENTRY, SHADER_PRELUDE, VERTEX_ENTRY } from "../../../runtime/shader/prelude"
import { reflectShader, type UniformBinding } from "../../../runtime/shader/reflect"
import { invalidInput } from "../../../shared/failure"
import { within } from "../../../shared/within"
import { type Gpu, giveUp, Retryable } from "./gpu"

const COMPILE_TIMEOUT_MS = 30_000
const SHOWN_ERRORS = 3

export interface Program {
  source: string
  gpu: Gpu
  pipeline: GPURenderPipeline
  /** The author's uniforms, each binding with a buffer of its own. */
  bindings: UniformBinding[]
  /**
   * In the order of `bindings`: `buffers[i]` feeds `bindings[i]`.
   */
  buffers: GPUBuffer[]
  uniforms: GPUBindGroup
}

/** Rejects with a sentence for the author. */
export async function compileShader(source: string, open: () => Promise<Gpu>): Promise<Program> {
  // Needs only the text, so it comes before the wait for a GPU.
  const bindings = reflectShader(source)
  const gpu = await open()
  const { device } = gpu
  // The frame's own input takes one uniform buffer of the fragment stage: with a limit of 12, the
  // author has 11.
  const room = device.limits.maxUniformBuffersPerShaderStage - 1
  if (bindings.length > room) {
    throw invalidInput(
      `The shader declares ${bindings.length} uniform bindings, and this GPU holds ${room}; put them in one struct.`,
    )
  }
  // The browser would log its complaints, with lines counted from the prelude's start.
  device.pushErrorScope("validation")
  const module = device.createShaderModule({ code: SHADER_PRELUDE + source })
  // Popped with no await since the push, because scopes are a stack on the shared device and
  // another compilation could get in between. The result is dropped, as the messages are read
  // below.
  device.popErrorScope().catch(() => {})
  const { messages } = await within(
    COMPILE_TIMEOUT_MS,
    module.getCompilationInfo(),
    giveUp("The shader took too long to compile; simplify it or try again."),
  )
  const errors = messages.filter(({ type }) => type === "error").slice(0, SHOWN_ERRORS)
  if (errors.length > 0) throw invalidInput(`The shader does not compile: ${errors.map(located).join("; ")}.`)

  const pipeline = await link(gpu, module, bindings)
  const buffers = bindings.map(({ size }) =>
    device.createBuffer({ size, usage: GPUBufferUsage.UNIFORM | GPUBufferUsage.COPY_DST }),
  )
  // Group 0 is the frame's, shared by all programs; group 1 is the author's.
  const uniforms = device.createBindGroup({
    layout: pipeline.getBindGroupLayout(1),
    entries: bindings.map(({ binding }, i) => ({ binding, resource: { buffer: buffers[i]! } })),
  })
  return { source, gpu, pipeline, bindings, buffers, uniforms }
}

/**
 * Without a positive author's line the message stands alone, since a number would point to nothing
 * in the author's text.
 */
function located({ lineNum, message }: GPUCompilationMessage): string {
  const line = authorLine(lineNum)
  return line > 0 ? `line ${line}: ${message}` : message
}

/**
 * The blend replaces what the canvas held: red at half alpha, (1, 0, 0, 0.5), is stored as (0.5,
 * 0, 0, 0.5).
 */
async function link(
  { device, format, frameLayout }: Gpu,
  module: GPUShaderModule,
  bindings: UniformBinding[],
): Promise<GPURenderPipeline> {
  // Authors write straight alpha, and a canvas holds colours multiplied by theirs.
  const blend: GPUBlendState = {
    color: { srcFactor: "src-alpha", dstFactor: "zero" },
    alpha: { srcFactor: "one", dstFactor: "zero" },
  }
  try {
    // Written out from all bindings, because an inferred layout leaves out those that the shader
    // never uses, and the bind group, which has an entry for each, would not fit it.
    const author = device.createBindGroupLayout({
      entries: bindings.map(({ binding }) => ({ binding, visibility: GPUShaderStage.FRAGMENT, buffer: {} })),
    })
    return await within(
      COMPILE_TIMEOUT_MS,
      device.createRenderPipelineAsync({
        layout: device.createPipelineLayout({ bindGroupLayouts: [frameLayout, author] }),
        vertex: { module, entryPoint: VERTEX_ENTRY },
        fragment: { module, entryPoint: FRAGMENT_ENTRY, targets: [{ format, blend }] },
      }),
      giveUp("The shader took too long to link; simplify it or try again."),
    )
  } catch (error) {
    // A timeout must keep its type, by which the caller knows to try again later; any other error
    // is put down to the source and stays.
    if (error instanceof Retryable) throw error
    // Only the first line, without its full stop, as the sentence below adds one.
    const why = (error as Error).message.split("\n")[0]!.replace(/\.$/, "")
    throw invalidInput(
      `The shader does not link: ${why}. Its main must take @location(0) uv: vec2f and return @location(0) vec4f.`,
    )
  }
}
