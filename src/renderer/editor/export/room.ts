import type { Room } from "../commands/room"
import { EXPORT_COMMANDS } from "./commands"

export const EXPORT: Room = { commands: EXPORT_COMMANDS }
