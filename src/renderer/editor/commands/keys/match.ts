// Which keys a binding means, whatever the keyboard's layout and system.

/**
 * Names of keys and modifiers that a binding asks for: "z", "arrowleft"; "mod" (Ctrl or Command), "ctrl" (Ctrl beside Command), "shift", "alt"; and
 * with a "!" a modifier that must not be held. Shift that isn't named doesn't matter.
 */
export type Keys = readonly string[]

export type KeyPress = Pick<KeyboardEvent, "key" | "code" | "shiftKey" | "altKey" | "metaKey" | "ctrlKey">

const MODIFIERS: ReadonlySet<string> = new Set(["mod", "ctrl", "shift", "alt"])

export const isModifier = (word: string) => MODIFIERS.has(word.replace(/^!(?=.)/, ""))

export function keysMatch(keys: Keys, press: KeyPress): boolean {
  const held: Record<string, boolean> = {
    mod: press.metaKey || press.ctrlKey,
    ctrl: press.metaKey && press.ctrlKey,
    shift: press.shiftKey,
    alt: press.altKey,
  }
  const isFree = (modifier: string) => !keys.includes(modifier) && !keys.includes(`!${modifier}`)
  if (held.mod && isFree("mod")) return false
  // With Alt a letter or digit types something else, so it is another key; with an arrow it is the same.
  if (held.alt && isFree("alt") && /^(Key|Digit)/.test(press.code)) return false
  const name = keyName(press)
  const agrees = (word: string) =>
    isModifier(word) ? (word.startsWith("!") ? !held[word.slice(1)] : held[word]) : word === name
  return keys.every(agrees) && keys.some((word) => !isModifier(word))
}

/** The key that was meant: with modifiers held, letters and digits go by their place on the keyboard. */
function keyName({ key, code, shiftKey, altKey, metaKey, ctrlKey }: KeyPress): string {
  const [, letter] = /^Key([A-Z])$/.exec(code) ?? []
  if (altKey && letter) return letter.toLowerCase()
  const [, digit] = /^Digit(\d)$/.exec(code) ?? []
  if (digit && (shiftKey || altKey || metaKey || ctrlKey)) return digit
  return key === " " ? "space" : key.toLowerCase()
}
