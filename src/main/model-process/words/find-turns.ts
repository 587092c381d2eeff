import { join } from "node:path"
import toolkit, { type OfflineSpeakerDiarization } from "sherpa-onnx-node"
import { CAMPPLUS, PYANNOTE_SEGMENTATION } from "../../models/manifests"
import { Loaded, ON_PROCESSOR } from "../loaded"
import type { Audio } from "../wav"
import type { Turn } from "./speakers"
import { toUs } from "./timed-words"

/** How far apart voices are: 0.5 split four real voices into six, and from 0.7 three synthetic ones merged. */
const VOICE_DISTANCE = 0.6

/** How many people speak, or "auto" to judge it from their voices. */
export type Speakers = number | "auto"

const diarizer = new Loaded<OfflineSpeakerDiarization>()

export async function findTurns(models: string, { samples }: Audio, speakers: Speakers): Promise<Turn[]> {
  const clustering = { numClusters: speakers === "auto" ? -1 : speakers, threshold: VOICE_DISTANCE }
  const loaded = await diarizer.get(models, () => {
    const model = join(models, PYANNOTE_SEGMENTATION.id, "model.int8.onnx")
    return new toolkit.OfflineSpeakerDiarization({
      segmentation: { pyannote: { model }, ...ON_PROCESSOR },
      embedding: { model: join(models, CAMPPLUS.id, "campplus.onnx"), ...ON_PROCESSOR },
      clustering,
      minDurationOn: 0.5,
      minDurationOff: 0.5,
    })
  })
  loaded.setConfig({ clustering })
  return loaded.process(samples).map(({ start, end, speaker }) => ({ startUs: toUs(start), endUs: toUs(end), speaker }))
}
