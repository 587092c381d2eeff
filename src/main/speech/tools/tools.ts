import type { Tool } from "../../calls/tool"
import type { MediaPlaces } from "../../library/media-file"
import type { Transcriber } from "../transcriber"
import { mediaListen } from "./listen"
import { mediaTranscribe } from "./transcribe"

/** Hearing recordings. */
export const speechTools = (uses: MediaPlaces & { transcriber: Transcriber }): Tool[] => [
  mediaTranscribe(uses),
  mediaListen(uses),
]
