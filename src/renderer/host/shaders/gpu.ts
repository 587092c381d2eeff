// The page's GPU device, with all that its shader runs share.

import { INPUT_BYTES } from "../../../runtime/shader/prelude"
import { Failure, type FailureCode } from "../../../shared/failure"
import { within } from "../../../shared/within"

export interface Gpu {
  device: GPUDevice
  /** Tells, once it goes away, why. */
  loss: Promise<string>
  format: GPUTextureFormat
  /** Every run draws on this one canvas. */
  canvas: OffscreenCanvas
  context: GPUCanvasContext
  /** The facts of the frame, for the shader to read. */
  input: GPUBuffer
  sampler: GPUSampler
  frameLayout: GPUBindGroupLayout
  /** The pixels beneath, kept while runs keep their size. */
  beneath?: { texture: GPUTexture; group: GPUBindGroup }
}

const OPEN_TIMEOUT_MS = 15_000

/** A failure that may not repeat. */
export class Retryable extends Failure {
  constructor(message: string, code: FailureCode = "timeout") {
    super(code, message)
  }
}

class GpuUnavailable extends Retryable {
  constructor(why: string) {
    super(
      `WebGPU is not available, so this GPU pass cannot render: ${why}. Remove the element, or run on a machine whose GPU supports WebGPU.`,
      "unavailable",
    )
  }
}

export async function findAdapter(): Promise<GPUAdapter> {
  if (!navigator.gpu) throw new GpuUnavailable("this window has no navigator.gpu")
  const adapter = await available(
    navigator.gpu.requestAdapter({ powerPreference: "high-performance" }),
    "no adapter answered in time",
  )
  if (!adapter) throw new GpuUnavailable("no GPU adapter was found")
  return adapter
}

export async function openGpu(): Promise<Gpu> {
  const adapter = await findAdapter()
  const device = await available(adapter.requestDevice(), "the device did not open in time")
  const canvas = new OffscreenCanvas(1, 1)
  const context = canvas.getContext("webgpu")
  if (!context) throw new GpuUnavailable("a canvas could not open a WebGPU context")
  const format = navigator.gpu.getPreferredCanvasFormat()
  context.configure({ device, format, alphaMode: "premultiplied", usage: GPUTextureUsage.RENDER_ATTACHMENT })
  const visibility = GPUShaderStage.FRAGMENT
  return {
    device,
    loss: device.lost.then(
      ({ message, reason }) => `the GPU device was lost (${message || reason || "no reason given"})`,
    ),
    format,
    canvas,
    context,
    input: device.createBuffer({ size: INPUT_BYTES, usage: GPUBufferUsage.UNIFORM | GPUBufferUsage.COPY_DST }),
    sampler: device.createSampler({ magFilter: "linear", minFilter: "linear" }),
    frameLayout: device.createBindGroupLayout({
      entries: [
        { binding: 0, visibility, buffer: {} },
        { binding: 1, visibility, texture: {} },
        { binding: 2, visibility, sampler: {} },
      ],
    }),
  }
}

async function available<T>(answer: Promise<T>, late: string): Promise<T> {
  try {
    return await within(OPEN_TIMEOUT_MS, answer, giveUp(late))
  } catch (error) {
    throw new GpuUnavailable((error as Error).message)
  }
}

/** For work that should have ended by then. */
export const giveUp = (why: string) => (): never => {
  throw new Retryable(why)
}
