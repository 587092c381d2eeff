/*
 * Declares the library's commands, its keys and its panel, docked at the left. While the libraries
 * have the focus, edit.delete runs clearSelected instead, so the same command works on the
 * library's selection there.
 */
import { FILE_COMMANDS, LIBRARY_COMMANDS } from "../../actions/library/commands"
import { clearSelected } from "../../actions/library/remove-files"
import type { Room } from "../../commands/room"
import { LibraryPanel } from "./library-panel"

export const LIBRARY: Room = {
  commands: [...FILE_COMMANDS, ...LIBRARY_COMMANDS],
  substitutes: [{ command: "edit.delete", when: ({ libraries }) => libraries.isFocused(), run: clearSelected }],
  keys: [
    { keys: ["i", "mod", "!shift", "!alt"], command: "file.import" },
    { keys: ["1", "shift", "!alt"], command: "view.assets" },
  ],
  panel: {
    dock: "left",
    id: "assets",
    title: "Project",
    icon: "media",
    command: "view.assets",
    view: LibraryPanel,
    isApart: true,
  },
}
