import type { Room } from "../commands/room"
import { EXPORT_COMMANDS } from "./commands"
import { AccountSettings } from "./publish/account/account-settings"

export const EXPORT: Room = {
  commands: EXPORT_COMMANDS,
  settings: [{ group: "Connected Accounts", view: AccountSettings }],
}
