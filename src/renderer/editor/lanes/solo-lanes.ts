import type { TracksView } from "./tracks"

/** The lanes that are soloed in a scene's `tracks`, of those that there still are. None means that all are heard. */
export function soloLanes({ lanes: states }: TracksView, lanes: readonly { id: string }[]): Set<string> {
  return new Set(lanes.map(({ id }) => id).filter((id) => states?.[id]?.solo === true))
}
