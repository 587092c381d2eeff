/*
 * Describes Effect Controls as a room: its commands, a key binding and a right-hand panel, both
 * naming the same command.
 */
import type { Room } from "../../commands/room"
import { EFFECT_COMMANDS } from "./commands"
import { EffectControlsPanel } from "./effect-controls-panel"

export const EFFECT_CONTROLS: Room = {
  commands: EFFECT_COMMANDS,
  keys: [{ keys: ["5", "shift", "!alt"], command: "view.effectControls" }],
  panel: {
    dock: "right",
    id: "effects",
    title: "Effect Controls",
    icon: "effects",
    command: "view.effectControls",
    view: EffectControlsPanel,
  },
}
