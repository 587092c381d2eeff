import type { Room } from "../../commands/room"
import { ColorPanel } from "./color-panel"
import { COLOR_COMMANDS } from "./commands"

export const COLOR: Room = {
  commands: COLOR_COMMANDS,
  panel: { dock: "right", id: "color", title: "Color", icon: "color", command: "view.color", view: ColorPanel },
}
