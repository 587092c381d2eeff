import type { Room } from "../commands/room"
import { UpdateSettings } from "./update-settings"
import { checkForUpdates } from "./updates"

export const UPDATES: Room = {
  commands: [
    {
      id: "help.updates",
      title: "Check for Updates...",
      words: "upgrade new version release",
      menu: "Help",
      group: 2,
      run: checkForUpdates,
    },
  ],
  settings: [{ group: "About", view: UpdateSettings }],
}
