// The keys of the editor. Of two that match one press, the first one counts.

import type { Binding } from "../commands/keys/bindings"
import { IS_MAC } from "../commands/keys/labels"
import { LAYOUTS } from "../layout/layouts"
import { programMax, setProgramMax } from "../layout/shell"
import { TOOL_KEYS } from "../timeline/tools/commands"

/** Alt with Shift changes the keyboard's language on other systems. */
const LAYOUT_CHORD = IS_MAC ? ["alt", "shift", "!mod"] : ["alt", "!shift", "!mod"]

const everywhere: Binding[] = [
  { keys: ["k", "mod", "!alt", "!shift"], command: "view.search" },
  { keys: ["p", "mod", "shift", "!alt"], command: "view.search" },
  { keys: ["k", "mod", "alt", "!shift"], command: "help.shortcuts" },
  { keys: ["n", "mod", "alt", "!shift"], command: "file.newProject" },
  { keys: ["o", "mod", "!shift", "!alt"], command: "file.open" },
]

const editor: Binding[] = [
  { keys: ["z", "mod", "!shift"], command: "edit.undo" },
  { keys: ["z", "mod", "shift"], command: "edit.redo" },
  { keys: ["y", "mod"], command: "edit.redo" },
  { keys: ["5", "shift", "!alt"], command: "view.effectControls" },
  { keys: ["1", "shift", "!alt"], command: "view.assets" },
  { keys: ["7", "shift", "!alt"], command: "view.effects" },
  ...LAYOUTS.map(({ id, digit }) => ({ keys: [digit, ...LAYOUT_CHORD], command: `layout.${id}` })),
  { keys: ["0", ...LAYOUT_CHORD], command: "layout.reset" },
  { keys: ["home"], command: "play.start" },
  { keys: ["end"], command: "play.end" },
  { keys: ["j", "!mod"], command: "play.shuttleLeft" },
  { keys: ["k", "!mod"], command: "play.shuttleStop" },
  { keys: ["l", "!mod"], command: "play.shuttleRight" },
  {
    keys: ["escape"],
    title: "Restore the Program Monitor",
    section: "View",
    when: programMax,
    run: () => setProgramMax(false),
  },
  { keys: ["`", "!mod", "!alt"], command: "view.maximizeProgram" },
  { keys: ["arrowleft", "!shift"], command: "play.prevFrame", repeat: true },
  { keys: ["arrowright", "!shift"], command: "play.nextFrame", repeat: true },
  { keys: ["arrowleft", "shift"], command: "play.backSecond", repeat: true },
  { keys: ["arrowright", "shift"], command: "play.forwardSecond", repeat: true },
  ...TOOL_KEYS,
]

export const KEYMAP = { everywhere, editor }
