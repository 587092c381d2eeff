/*
 * Joins three lists of commands with the editing keys into one room.
 */
import type { Room } from "../commands/room"
import { CLIP_COMMANDS, EDIT_COMMANDS, MARKER_COMMANDS } from "./commands"
import { EDITING_KEYS } from "./keys"

export const EDITING: Room = {
  commands: [...EDIT_COMMANDS, ...CLIP_COMMANDS, ...MARKER_COMMANDS],
  keys: EDITING_KEYS,
}
