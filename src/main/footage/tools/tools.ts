import type { Tool } from "../../calls/tool"
import type { Embedder } from "../embedder"
import type { FaceFinder } from "../faces/face-finder"
import type { FootagePlaces } from "./footage-files"
import { footageIndex } from "./footage-index"
import { footageSearch } from "./footage-search"
import { mediaTrack } from "./media-track"

/** Finding shots by what they show, and following who is in them. */
export const footageTools = (uses: FootagePlaces & { frameModels: Embedder & FaceFinder }): Tool[] => [
  footageIndex(uses),
  footageSearch(uses),
  mediaTrack(uses),
]
