import { join } from "node:path"
import toolkit, { type OfflineSpeechDenoiser } from "sherpa-onnx-node"
import { DPDFNET } from "../../models/manifests"
import type { Tell } from "../../processes/work"
import { Loaded, ON_PROCESSOR } from "../loaded"
import { cleanRawFile } from "./clean-raw-file"

export interface DenoiseJob {
  models: string
  /** One channel of 16-bit samples at 48 kHz, without a header; the output is the same. */
  input: string
  output: string
  /** The most by which noise is lowered; without one, as far as it goes. */
  attenuationLimitDb?: number
}

const denoiser = new Loaded<OfflineSpeechDenoiser>()

export async function denoise({ models, input, output, attenuationLimitDb }: DenoiseJob, tell: Tell) {
  const model = join(models, DPDFNET.id, "dpdfnet2_48khz_hr.onnx")
  const loaded = await denoiser.get(`${model} ${attenuationLimitDb || ""}`, () => {
    const dpdfnet = { model, ...(attenuationLimitDb && { attenuationLimitDb }) }
    return new toolkit.OfflineSpeechDenoiser({ model: { dpdfnet, ...ON_PROCESSOR } })
  })
  const { sampleRate } = loaded
  const clean = (samples: Float32Array) => loaded.run({ samples, sampleRate, enableExternalBuffer: false }).samples
  const report = (done: number, total: number) => tell({ stage: "denoising", done, total })
  return { samples: await cleanRawFile(input, output, sampleRate, clean, report), sampleRate }
}
