/*
 * Lists key bindings for the window as a whole: search, zoom, layouts and what covers it. Most
 * entries only name a command, and those of the layouts are built from LAYOUTS, so a new layout
 * brings its key along.
 */
import type { Binding } from "../commands/keys/bindings"
import { IS_MAC } from "../commands/keys/labels"
import { LAYOUTS } from "../layout/layouts"
import { cover, setCover } from "../layout/shell"

/** Alt with Shift changes the keyboard's language on other systems. */
const LAYOUT_CHORD = IS_MAC ? ["alt", "shift", "!mod"] : ["alt", "!shift", "!mod"]

/**
 * The modifiers ruled out by `!` keep entries for one key apart: zero with mod gives the actual
 * size, zero with the layout chord resets the layout.
 */
export const WINDOW_KEYS: readonly Binding[] = [
  { keys: ["k", "mod", "!alt", "!shift"], command: "view.search", isEverywhere: true },
  { keys: ["p", "mod", "shift", "!alt"], command: "view.search", isEverywhere: true },
  { keys: ["k", "mod", "alt", "!shift"], command: "help.shortcuts", isEverywhere: true },
  { keys: ["f10", "!shift"], command: "view.menuBar", isEverywhere: true },
  { keys: ["=", "mod"], command: "view.zoomIn", repeat: true },
  { keys: ["+", "mod"], command: "view.zoomIn", repeat: true },
  { keys: ["-", "mod"], command: "view.zoomOut", repeat: true },
  { keys: ["z", "!mod", "shift"], command: "view.fit" },
  { keys: ["0", "mod", "!shift"], command: "view.actual" },
  { keys: ["6", "shift", "!alt"], command: "view.mixer" },
  ...LAYOUTS.map(({ id, digit }) => ({ keys: [digit, ...LAYOUT_CHORD], command: `layout.${id}` })),
  { keys: ["0", ...LAYOUT_CHORD], command: "layout.reset" },
  { keys: ["`", "!mod", "!alt"], command: "view.maximizeProgram" },
  {
    keys: ["escape"],
    title: "Restore the Program Monitor, or Close Export",
    section: "View",
    // Without a cover this entry doesn't fit, so Escape stays free for other uses.
    when: () => cover() !== null,
    run: () => setCover(null),
  },
]
