/*
 * Describes the chat to the rest of the editor as data: its page, an entry that leads there, and
 * commands with their keys. A key holds no action itself but names a command, so its `command`
 * must match an `id` in `commands`. The checked states are functions, so they are read when asked
 * for, not when the module loads.
 */
import { projectCommands } from "../commands/command"
import { IS_MAC } from "../commands/keys/labels"
import type { Room } from "../commands/room"
import { chatOpen, dockMax, programMax, toggleAgent, toggleDockMax } from "../layout/shell"
import { setRoute } from "../project/route"
import { ChatsPage } from "./chats-page"
import { waitingChats } from "./session/waiting-chats"

export const CHAT: Room = {
  waiting: waitingChats,
  page: { name: "chats", title: "Chats", icon: "chat", place: "under", view: ChatsPage },
  entries: () => [{ title: "Go to Chats", icon: "chat", run: () => setRoute({ name: "chats" }) }],
  commands: projectCommands([
    {
      id: "view.agent",
      title: "Agent Chat",
      words: "ai assistant terminal",
      icon: "sparkle",
      menu: "View",
      group: 2,
      // While `programMax()` is true this is unchecked, even if `chatOpen()` is true as well.
      isChecked: () => chatOpen() && !programMax(),
      run: toggleAgent,
    },
    {
      id: "view.maximizeAgent",
      title: "Maximize Agent Chat",
      menu: "View",
      group: 2,
      isChecked: dockMax,
      run: toggleDockMax,
    },
  ]),
  // They work from inside a text field and the terminal, too.
  keys: [
    {
      keys: IS_MAC ? ["i", "mod", "ctrl", "!alt", "!shift"] : ["i", "mod", "alt", "!shift"],
      command: "view.agent",
      isEverywhere: true,
    },
    { keys: ["enter", "mod", "shift", "!alt"], command: "view.maximizeAgent", isEverywhere: true },
  ],
}
