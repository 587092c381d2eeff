/*
 * Tells which sounds a prepared WAV file holds, window by window. The whole file is read and cut
 * into ranges, and each range goes through the tagging model, which stays loaded between jobs.
 * Progress is told after each window, and the results are in the order of the recording.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import toolkit, { type AudioTagging } from "sherpa-onnx-node"
import { TAGGING } from "../../models/manifests"
import type { Tell } from "../../processes/work"
import { Loaded, ON_PROCESSOR } from "../loaded"
import { readPcm16Wav } from "../wav"
import { listenRanges, padForModel } from "./listen-ranges"
import type { ListenWindow } from "./sound-tags"

export interface ListenJob {
  wavPath: string
  models: string
}

const TOP = 3

const tagger = new Loaded<AudioTagging>()

/** What sounds there are in each window of a prepared recording. */
export async function listen({ wavPath, models }: ListenJob, tell: Tell): Promise<ListenWindow[]> {
  const { samples, sampleRate } = readPcm16Wav(await readFile(wavPath))
  const folder = join(models, TAGGING.id)
  const loaded = await tagger.get(folder, () => {
    const model = { zipformer: { model: join(folder, "model.int8.onnx") }, ...ON_PROCESSOR }
    return new toolkit.AudioTagging({ model, labels: join(folder, "class_labels_indices.csv"), topK: TOP })
  })
  const ranges = listenRanges(samples.length, sampleRate)
  return ranges.map(([from, to], i) => {
    const stream = loaded.createStream()
    // Only a recording that is shorter than the model's least is padded here. The times below come
    // from the range itself, so added silence never lengthens a window.
    stream.acceptWaveform({ samples: padForModel(samples.subarray(from, to), sampleRate), sampleRate })
    const tags = loaded.compute(stream, TOP).map(({ name, prob }) => ({ name, prob }))
    tell({ stage: "listening", done: i + 1, total: ranges.length })
    return { start: from / sampleRate, end: to / sampleRate, tags }
  })
}
