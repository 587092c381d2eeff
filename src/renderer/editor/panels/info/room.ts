/*
 * Puts the info panel in the right dock, under `view.info`.
 */
import type { Room } from "../../commands/room"
import { InfoPanel } from "./info-panel"

export const INFO: Room = {
  panel: { dock: "right", id: "info", title: "Info", icon: "info", command: "view.info", view: InfoPanel },
}
