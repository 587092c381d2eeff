// What a press selects.

import { linkedWith, withLinks } from "../../../cuts/sound/links"
import type { Clip } from "../../../lanes/tracks"
import type { Selection } from "../../../project/selection/selection"
import type { ViewState } from "../../../project/view/view-state"
import { display } from "../../state/display"

/** With Alt, or while clips aren't linked, a press means one clip and not what belongs to it. */
export const takesAlone = ({ altKey }: MouseEvent) => altKey || !display("linked")

/** The clip, with all that it is linked to. */
export function ownSet(view: ViewState, event: MouseEvent, { node }: Clip): readonly string[] {
  const { source } = node
  if (source === undefined) return []
  return takesAlone(event) ? [source] : linkedWith(view.tracks().links, source)
}

export function withLinked(view: ViewState, event: MouseEvent, sources: readonly string[]): readonly string[] {
  return takesAlone(event) ? sources : withLinks(view.tracks().links, sources)
}

/** Tools that work on a clip select it. */
export function selectIfOther(selection: Selection, { node }: Clip): void {
  if (!selection.isSelected(node.source)) selection.select(node.source)
}
