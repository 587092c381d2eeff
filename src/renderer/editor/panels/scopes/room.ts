/*
 * Places the scopes panel on the left dock under the view.scopes command.
 */
import type { Room } from "../../commands/room"
import { ScopesPanel } from "./scopes-panel"

export const SCOPES: Room = {
  panel: { dock: "left", id: "scopes", title: "Scopes", icon: "scopes", command: "view.scopes", view: ScopesPanel },
}
