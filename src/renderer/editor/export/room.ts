/*
 * Joins the export side's waiting list, its commands and one settings group into a single Room
 * object.
 */
import type { Room } from "../commands/room"
import { EXPORT_COMMANDS } from "./commands"
import { AccountSettings } from "./publish/account/account-settings"
import { waitingExports } from "./waiting"

export const EXPORT: Room = {
  waiting: waitingExports,
  commands: EXPORT_COMMANDS,
  settings: [{ group: "Connected Accounts", view: AccountSettings }],
}
