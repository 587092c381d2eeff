/*
 * Turns a binding's words into the shortcut text that people read, in the style of a Mac or of
 * other systems. The system is detected once on load and serves as the default, which a caller can
 * override.
 */
import { isModifier, type Keys } from "./match"

export const IS_MAC = typeof navigator !== "undefined" && navigator.userAgent.includes("Macintosh")

/** How named keys are written, on a Mac and elsewhere. */
const NAMES: Record<string, readonly [mac: string, other: string]> = {
  arrowleft: ["←", "←"],
  arrowright: ["→", "→"],
  arrowup: ["↑", "↑"],
  arrowdown: ["↓", "↓"],
  backspace: ["⌫", "Backspace"],
  delete: ["⌦", "Delete"],
  enter: ["↩", "Enter"],
  escape: ["Esc", "Esc"],
  space: ["Space", "Space"],
  home: ["Home", "Home"],
  end: ["End", "End"],
  f10: ["F10", "F10"],
}

/** A binding's keys as menus print them: "⇧⌘Z", "Ctrl+Shift+Z". */
export function formatKeys(keys: Keys, isMac = IS_MAC): string {
  // Words such as "!shift" count as modifiers too, so the order of words doesn't matter.
  const key = keys.find((word) => !isModifier(word)) ?? ""
  const named = NAMES[key]?.[isMac ? 0 : 1] ?? (key.length === 1 ? key.toUpperCase() : key)
  // Only bare words are looked up, so a forbidden "!shift" prints nothing. The order is fixed
  // here: "z mod shift" gives "⇧⌘Z" or "Ctrl+Shift+Z".
  const modifiers = isMac
    ? [
        keys.includes("ctrl") && "⌃",
        keys.includes("alt") && "⌥",
        keys.includes("shift") && "⇧",
        keys.includes("mod") && "⌘",
      ]
    : [keys.includes("mod") && "Ctrl", keys.includes("alt") && "Alt", keys.includes("shift") && "Shift"]
  return [...modifiers.filter((label) => label !== false), named].join(isMac ? "" : "+")
}
