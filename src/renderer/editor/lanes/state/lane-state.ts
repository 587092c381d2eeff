// What can be set of a lane. Only what differs from how lanes start is kept.

import { defaultLaneName, type Lane, type LaneState, type TracksView } from "../tracks"

export type LaneSwitch = "target" | "syncLock" | "locked" | "collapsed" | "solo" | "automation"

/** These are kept while they are off, and the others while they are on. */
const ON_AT_FIRST: ReadonlySet<LaneSwitch> = new Set(["target", "syncLock"])

export function isSwitchedOn({ lanes }: TracksView, id: string, name: LaneSwitch): boolean {
  const kept = lanes?.[id]?.[name]
  return ON_AT_FIRST.has(name) ? kept !== false : kept === true
}

/** What to keep of a lane whose switch goes on or off. */
export function switched(name: LaneSwitch, on: boolean): LaneState {
  return { [name]: on === ON_AT_FIRST.has(name) ? undefined : on }
}

/** All that is set of a scene's lanes, with a change of some. What is undefined goes, and so does a lane without settings. */
export function withLanes(
  { lanes = {} }: TracksView,
  ids: Iterable<string>,
  change: LaneState,
): Record<string, LaneState> {
  const next = { ...lanes }
  for (const id of ids) {
    const kept = Object.entries({ ...lanes[id], ...change }).filter(([, value]) => value != null)
    if (kept.length > 0) next[id] = Object.fromEntries(kept)
    else delete next[id]
  }
  return next
}

export function laneName(view: TracksView, lane: Pick<Lane, "id" | "side" | "n">): string {
  return view.lanes?.[lane.id]?.name ?? defaultLaneName(lane)
}

/** What to keep of a lane that was given that name: nothing for the one that it has anyway. */
export function renamed(lane: Pick<Lane, "side" | "n">, typed: string): LaneState {
  const name = typed.trim()
  return { name: name === "" || name === defaultLaneName(lane) ? undefined : name }
}
