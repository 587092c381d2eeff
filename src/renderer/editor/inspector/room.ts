/*
 * Describes the inspector to the editor as a room: the frame-size commands, and one panel docked
 * at the right that stays alive.
 */
import type { Room } from "../commands/room"
import { FRAME_COMMANDS } from "./frame-size/commands"
import { Inspector } from "./inspector"

export const INSPECTOR: Room = {
  commands: FRAME_COMMANDS,
  panel: {
    dock: "right",
    id: "properties",
    title: "Properties",
    words: "speed crop position size scale rotate opacity volume fade mask shadow stroke font",
    icon: "settings",
    command: "view.properties",
    keepAlive: true,
    view: Inspector,
  },
}
