import { log } from "../log/log"
import type { ModelId } from "./sam-models"
import type { Segmenter } from "./segmenter"

/** A download goes on while its answer tells how it stands. */
export const segmentationHandlers = ({ segmenter }: { segmenter: Segmenter }) => ({
  "media:segment-models": () => segmenter.status(),
  "media:segment-install": (id: ModelId = "tiny") => {
    segmenter.ensure(id).catch((error) => log("error", `[segment] ${error.message}`))
    return segmenter.status()
  },
  /** The worker's page, on how far a track is. */
  "media:sam-progress": (job: string, done: number, total: number) => segmenter.progress(job, done, total),
})
