/*
 * Joins the colour commands and the Color panel, docked on the right, into one room of the editor.
 */
import type { Room } from "../../commands/room"
import { ColorPanel } from "./color-panel"
import { COLOR_COMMANDS } from "./commands"

export const COLOR: Room = {
  commands: COLOR_COMMANDS,
  panel: {
    dock: "right",
    id: "color",
    title: "Color",
    words: "colour grade correct exposure contrast saturation lut",
    icon: "color",
    command: "view.color",
    view: ColorPanel,
  },
}
