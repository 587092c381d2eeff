import type { Tool } from "../../calls/tool"
import type { Worker } from "../../windows/worker"
import type { MediaPlaces } from "../media-file"
import { mediaFilmstrip } from "./filmstrip"
import { mediaGrab } from "./grab"
import { mediaProbe } from "./probe"
import { mediaWaveform } from "./waveform"

/** Looking at media files, before they are in a scene. */
export const mediaTools = (uses: MediaPlaces & { worker: Worker }): Tool[] => [
  mediaProbe(uses),
  mediaGrab(uses),
  mediaFilmstrip(uses),
  mediaWaveform(uses),
]
