/*
 * Joins the window's commands and keys into one room.
 */
import type { Room } from "../commands/room"
import { WINDOW_COMMANDS } from "./commands"
import { WINDOW_KEYS } from "./keys"

export const WINDOW: Room = { commands: WINDOW_COMMANDS, keys: WINDOW_KEYS }
