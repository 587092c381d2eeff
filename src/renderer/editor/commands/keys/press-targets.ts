// Whose a key is: the field's that has the focus, the button's, or the editor's.

import type { Place } from "../../project/selection/workplace"

const TYPING = 'input, textarea, select, [contenteditable="true"], [role="dialog"], [role="alertdialog"], dialog'
const CONTROLS =
  'button, a[href], summary, [role="button"], [role="checkbox"], [role="switch"], [role="tab"], [role="radio"], ' +
  '[role="menuitem"], [role="menuitemcheckbox"], [role="menuitemradio"]'
/** Set on the parts of the window that keys can be about, with their name; empty on what acts for the one at work. */
const PLACE = "data-place"
const CLIPS = '[data-place="picture"], [data-place="timeline"]'

/** Where a press leads the keys. Menus and dialogs leave them where they were. */
export function placeOf(pressed: EventTarget | null): Place | undefined {
  const around = pressed instanceof Element ? pressed.closest(`[${PLACE}], dialog, [popover]`) : null
  return around ? (around.getAttribute(PLACE) as Place | null) || undefined : "beside"
}

/** Which part of the window a key is about: the one that has the focus, or else the one that was pressed last. */
export const placeOfKey = ({ target }: KeyboardEvent, pressed: Place): Place =>
  (target === document.body ? undefined : placeOf(target)) ?? pressed

/** Whether a message or a fact is selected, which a person can copy. */
export const isTextSelected = (): boolean => getSelection()?.isCollapsed === false

/** Whether the person is typing there. */
export function isTyping(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(TYPING) !== null
}

/**
 * Whether a program in a terminal gets the key, such as Ctrl+O in a text editor: all but those that are held with Shift
 * or Alt besides.
 */
export function isForProgram({ target, metaKey, ctrlKey, shiftKey, altKey }: KeyboardEvent): boolean {
  const isInTerminal = target instanceof Element && target.closest("[data-terminal]") !== null
  return isInTerminal && !metaKey && !(ctrlKey && (shiftKey || altKey))
}

/**
 * Whether a dialog stands above the page. Keys can come past it: a button of it that is pressed and then turns grey, such
 * as Save, loses the focus to the page.
 */
export const isBehindDialog = (): boolean => document.querySelector("dialog:modal") !== null

/** Whether Enter or Space press the focused control. Where clips are, they are the editor's, though it is full of buttons. */
export function pressesControl(event: KeyboardEvent): boolean {
  const isSpace = event.code === "Space" || event.key === " "
  if (!isSpace && event.key !== "Enter") return false
  if (event.metaKey || event.ctrlKey || event.altKey) return false
  const { target } = event
  if (!(target instanceof Element) || !target.matches(CONTROLS) || (isSpace && target.matches("a"))) return false
  return target.closest(CLIPS) === null
}
