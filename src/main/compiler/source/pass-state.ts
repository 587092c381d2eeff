import type { InspectControl } from "../../../shared/source/inspect-control"
import type { SourceTree } from "../../edit/source/tree"
import type { Fault } from "./mark-elements"

/** One source file on its way through the passes. */
export interface PassState {
  /** Relative to the project, with "/" between folders: the first half of every address. */
  file: string
  tree: SourceTree
  controls: InspectControl[]
  fault: Fault | undefined
}
