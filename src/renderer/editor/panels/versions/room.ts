import type { Room } from "../../commands/room"
import { VersionsPanel } from "./versions-panel"

export const VERSIONS: Room = {
  panel: {
    dock: "left",
    id: "versions",
    title: "Versions",
    icon: "versions",
    command: "view.versions",
    view: VersionsPanel,
  },
}
