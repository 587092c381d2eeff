import { isRecord } from "../../../shared/is-record"

/** The lanes that are soloed in a scene's `tracks`, of those that there still are. None means that all are heard. */
export function soloLanes(tracksView: Record<string, unknown>, lanes: readonly { id: string }[]): Set<string> {
  const states = isRecord(tracksView.lanes) ? tracksView.lanes : {}
  const isSolo = (id: string) => isRecord(states[id]) && states[id].solo === true
  return new Set(lanes.map(({ id }) => id).filter(isSolo))
}
