// Whose a key is: the field's that has the focus, the button's, or the editor's.

const TYPING = 'input, textarea, select, [contenteditable="true"], [role="dialog"], [role="alertdialog"], dialog'
const CONTROLS =
  'button, a[href], summary, [role="button"], [role="checkbox"], [role="switch"], [role="tab"], [role="radio"], ' +
  '[role="menuitem"], [role="menuitemcheckbox"], [role="menuitemradio"]'
/** Places where Space and Enter are the editor's, though they are full of buttons. */
export const EDITOR_AREA = "data-editor-keys"

/** Whether it lies where people work on clips. */
export const isEditorArea = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(`[${EDITOR_AREA}]`) !== null

/** Whether the person is typing there. */
export function isTyping(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(TYPING) !== null
}

/**
 * Whether a dialog stands above the page. Keys can come past it: a button of it that is pressed and then turns grey, such
 * as Save, loses the focus to the page.
 */
export const isBehindDialog = (): boolean => document.querySelector("dialog:modal") !== null

/** Whether Enter or Space press the focused control. */
export function pressesControl(event: KeyboardEvent): boolean {
  const isSpace = event.code === "Space" || event.key === " "
  if (!isSpace && event.key !== "Enter") return false
  if (event.metaKey || event.ctrlKey || event.altKey) return false
  const { target } = event
  if (!(target instanceof Element) || !target.matches(CONTROLS) || (isSpace && target.matches("a"))) return false
  return target.closest(`[${EDITOR_AREA}]`) === null
}
