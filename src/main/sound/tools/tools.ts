import type { Tool } from "../../calls/tool"
import type { MediaPlaces } from "../../library/media-file"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import type { CleaningTools } from "../clean/clean-speech"
import type { SpeechFinder } from "../spoken-spans"
import { audioDuck } from "./audio-duck"
import { audioEnhance } from "./audio-enhance"
import { sfxList, sfxRender } from "./effects"
import { mediaBeats } from "./media-beats"
import { transcriptCut } from "./transcript-cut"

/** Everything that agents do to a film's sound. */
export const soundTools = (
  uses: MediaPlaces & {
    projects: Projects
    worker: Worker
    transcriber: Pick<CleaningTools, "denoise"> & SpeechFinder
  },
): Tool[] => [
  mediaBeats(uses),
  transcriptCut(uses),
  audioDuck(uses),
  audioEnhance(uses),
  sfxList,
  sfxRender(uses.projects),
]
