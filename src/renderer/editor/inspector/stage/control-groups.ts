import type { InspectControl } from "../../../../shared/source/inspect-control"

/** In the order in which the first control of each comes. */
export function groupsOf(controls: readonly InspectControl[]) {
  const groups = new Map<string, InspectControl[]>()
  for (const control of controls) {
    const title = control.group ?? "Variables"
    groups.set(title, [...(groups.get(title) ?? []), control])
  }
  return Array.from(groups, ([title, controls]) => ({ title, controls }))
}
