import { pickedOf } from "../../../actions/cutting/picked"
import { gapAt } from "../../../cuts/time/gaps"
import type { Timeline } from "../../timeline"

/** Picks the empty stretch of a lane at a time; tells whether there is one. */
export function selectGap({ lanes, project }: Timeline, lane: string, time: number): boolean {
  const gap = gapAt(lanes.model(), lane, time)
  pickedOf(project).setGap(gap ? { lane, ...gap } : null)
  return gap !== undefined
}
