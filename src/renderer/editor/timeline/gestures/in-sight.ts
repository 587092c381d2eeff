import type { Address } from "../../../../shared/source/edits"
import type { Timed } from "../../cuts/clips/timed"
import type { EditorEdit } from "../../cuts/part-edits"
import type { Timeline } from "../timeline"

const MANY = 200

/**
 * A drag in a long film can move thousands of clips with each step. Until it is dropped, only those have to follow that
 * come into view within so many seconds, or into the picture. Gives the operation that picks their edits.
 */
export function editsInSight(timeline: Timeline): (edits: readonly EditorEdit[], by: number) => readonly EditorEdit[] {
  const model = timeline.lanes.model()
  let clips: Map<Address | undefined, Timed> | undefined

  return (edits, by) => {
    if (edits.length < MANY) return edits
    // Parts of a cut clip are one change of its list, so they always move.
    clips ??= new Map(model.clips.flatMap((clip) => (clip.joins ? [] : [[clip.source, clip] as const])))
    const { from, to } = timeline.viewport.drawn()
    const now = timeline.project.playhead.time()
    const reach = Math.abs(by)
    const meets = ({ start, end }: Timed, from: number, to: number) => end >= from - reach && start <= to + reach
    return edits.filter((edit) => {
      const clip = edit.kind === "set" ? clips!.get(edit.source) : undefined
      return !clip || meets(clip, from, to) || meets(clip, now, now)
    })
  }
}
