import { IS_MAC } from "./labels"
import { type Keys, keysMatch } from "./match"

/** Find, reload, print, save or leave the page, open another one, look into its code: what browsers do and an editor doesn't. */
const BROWSER_KEYS: readonly Keys[] = [
  ...["f", "g", "h", "j", "n", "o", "p", "r", "s", "t", "u", "w"].map((key) => ["mod", key]),
  ...["f1", "f3", "f5", "f6", "f7", "f12"].map((key) => [key]),
  ...["f5", "f4"].map((key) => ["mod", key]),
  // On a Mac these walk through words.
  ...(IS_MAC ? [] : ["arrowleft", "arrowright", "home"]).map((key) => ["alt", "!mod", key]),
]

/** Keeps the browser's own keys from the window, also while somebody types. Those that the editor knows work on. */
export function installBrowserKeys(): () => void {
  const down = (event: KeyboardEvent) => {
    // On a Mac Ctrl moves the caret, and Command does all else.
    const isCaret = IS_MAC && event.ctrlKey && !event.metaKey
    if (!isCaret && BROWSER_KEYS.some((keys) => keysMatch(keys, event))) event.preventDefault()
  }
  addEventListener("keydown", down, { capture: true })
  return () => removeEventListener("keydown", down, { capture: true })
}
