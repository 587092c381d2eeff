/*
 * Joins the commands of playback, edit points, marks and the Source monitor into one room, with
 * the substitutes that apply while Source is at work.
 */
import type { Room } from "../commands/room"
import { PLAYBACK_COMMANDS } from "./commands"
import { MONITOR_KEYS } from "./keys"
import { EDIT_POINT_COMMANDS, MARK_COMMANDS } from "./marks/commands"
import { SOURCE_SUBSTITUTES } from "./source/at-work"
import { SOURCE_COMMANDS } from "./source/commands"
import { sourceEntries } from "./source/source-entries"

export const MONITOR: Room = {
  commands: [...PLAYBACK_COMMANDS, ...EDIT_POINT_COMMANDS, ...MARK_COMMANDS, ...SOURCE_COMMANDS],
  substitutes: SOURCE_SUBSTITUTES,
  keys: MONITOR_KEYS,
  entries: sourceEntries,
}
