// What a press selects.

import { linkedWith, withLinks } from "../../cuts/sound/links"
import type { Clip } from "../../lanes/tracks"
import { display } from "../state/display"
import type { Timeline } from "../timeline"

/** With Alt, or while clips aren't linked, a press means one clip and not what belongs to it. */
export const takesAlone = ({ altKey }: MouseEvent) => altKey || !display("linked")

/** The clip, with all that it is linked to. */
export function ownSet({ project }: Timeline, event: MouseEvent, { node }: Clip): readonly string[] {
  const { source } = node
  if (source === undefined) return []
  return takesAlone(event) ? [source] : linkedWith(project.tracksView().links, source)
}

export function withLinked({ project }: Timeline, event: MouseEvent, sources: readonly string[]): readonly string[] {
  return takesAlone(event) ? sources : withLinks(project.tracksView().links, sources)
}

/** Tools that work on a clip select it. */
export function selectIfOther({ project }: Timeline, { node }: Clip): void {
  if (!project.isSelected(node.source)) project.select(node.source)
}
