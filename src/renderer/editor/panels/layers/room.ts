/*
 * Puts the layers panel in the left dock, under `view.layers`.
 */
import type { Room } from "../../commands/room"
import { LayersPanel } from "./layers-panel"

export const LAYERS: Room = {
  panel: { dock: "left", id: "layers", title: "Layers", icon: "layers", command: "view.layers", view: LayersPanel },
}
