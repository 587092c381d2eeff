import type { Tool } from "../../calls/tool"
import type { Embedder } from "../embedder"
import type { FaceFinder } from "../faces/face-finder"
import type { FootagePlaces } from "../footage-files"
import type { IndexKeeper } from "../index-keeper"
import { footageIndex } from "./footage-index"
import { footageSearch } from "./footage-search"
import { mediaTrack } from "./media-track"

interface Uses extends FootagePlaces {
  frameModels: Embedder & FaceFinder
  indexKeeper: IndexKeeper
}

/** Finding shots by what they show, and following who is in them. */
export const footageTools = (uses: Uses): Tool[] => [footageIndex(uses), footageSearch(uses), mediaTrack(uses)]
