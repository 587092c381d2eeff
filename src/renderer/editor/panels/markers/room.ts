import type { Room } from "../../commands/room"
import { MarkersPanel } from "./markers-panel"

export const MARKERS: Room = {
  panel: { dock: "left", id: "markers", title: "Markers", icon: "marker", command: "view.markers", view: MarkersPanel },
}
