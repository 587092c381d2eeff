/*
 * Docks the effects panel on the left, brings the catalog's commands with it, and binds 7 with
 * Shift but without Alt to the panel's command.
 */
import type { Room } from "../../commands/room"
import { CATALOG_COMMANDS } from "./commands"
import { EffectsPanel } from "./effects-panel"

export const EFFECTS: Room = {
  commands: CATALOG_COMMANDS,
  keys: [{ keys: ["7", "shift", "!alt"], command: "view.effects" }],
  panel: {
    dock: "left",
    id: "effects",
    title: "Effects",
    words: "transitions filters animations",
    icon: "effects",
    command: "view.effects",
    view: EffectsPanel,
  },
}
