// Which keys a binding means, whatever the keyboard's layout and system.

/**
 * Names of keys and modifiers that a binding asks for: "z", "arrowleft"; "mod" (Ctrl or Command), "ctrl" (Ctrl beside Command), "shift", "alt"; and
 * with a "!" a modifier that must not be held. Shift that isn't named doesn't matter.
 */
export type Keys = readonly string[]

export type KeyPress = Pick<KeyboardEvent, "key" | "code" | "shiftKey" | "altKey" | "metaKey" | "ctrlKey">

const MODIFIERS: ReadonlySet<string> = new Set(["mod", "ctrl", "shift", "alt"])

export const isModifierKey = ({ key }: KeyPress) => /^(Control|Shift|Alt|Meta|AltGraph|CapsLock)$/.test(key)

export const isModifier = (word: string) => MODIFIERS.has(word.replace(/^!(?=.)/, ""))

export const keysMatch = (keys: Keys, press: KeyPress): boolean =>
  keyNames(press).some((name) => matchesAs(name, keys, press))

/**
 * The first of these that a press means. What the key types comes before its place, whichever of them stands first: on
 * a German keyboard Shift+7 is the "/".
 */
export function pressed<Binding extends { keys: Keys }>(
  bindings: readonly Binding[],
  press: KeyPress,
  applies: (binding: Binding) => boolean,
): Binding | undefined {
  for (const name of keyNames(press)) {
    const binding = bindings.find((binding) => matchesAs(name, binding.keys, press) && applies(binding))
    if (binding) return binding
  }
  return undefined
}

function matchesAs(name: string, keys: Keys, press: KeyPress): boolean {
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
  const agrees = (word: string) =>
    isModifier(word) ? (word.startsWith("!") ? !held[word.slice(1)] : held[word]) : word === name
  return keys.every(agrees) && keys.some((word) => !isModifier(word))
}

/**
 * What a key may be called: by what it types, and then by its place on the keyboard. That is for letters of another
 * script, for what Option makes of them on a Mac, and for digits that other modifiers make something else.
 */
function keyNames({ key, code, shiftKey, altKey, metaKey, ctrlKey }: KeyPress): string[] {
  const typed = key === " " ? "space" : key.toLowerCase()
  const [, letter] = /^Key([A-Z])$/.exec(code) ?? []
  if (letter && !/^[a-z]$/.test(typed)) return [typed, letter.toLowerCase()]
  const [, digit] = /^Digit(\d)$/.exec(code) ?? []
  return digit && (shiftKey || altKey || metaKey || ctrlKey) ? [typed, digit] : [typed]
}
