import { groupBy } from "../../../../shared/group-by"
import type { InspectControl } from "../../../../shared/source/inspect-control"

/** In the order in which the first control of each comes. */
export function groupsOf(controls: readonly InspectControl[]) {
  const groups = groupBy(controls, ({ group }) => group ?? "Variables")
  return Array.from(groups, ([title, controls]) => ({ title, controls }))
}
