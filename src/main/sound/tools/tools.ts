import type { Tool } from "../../calls/tool"
import type { MediaPlaces } from "../../library/media-file"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import { audioDuck } from "./audio-duck"
import { sfxList, sfxRender } from "./effects"
import { mediaBeats } from "./media-beats"
import { transcriptCut } from "./transcript-cut"

/** Everything that agents do to a film's sound. */
export const soundTools = (uses: MediaPlaces & { projects: Projects; worker: Worker }): Tool[] => [
  mediaBeats(uses),
  transcriptCut(uses),
  audioDuck(uses),
  sfxList,
  sfxRender(uses.projects),
]
