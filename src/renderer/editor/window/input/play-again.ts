// Keys and presses that are played again reach the page, but not the browser: what it does for them is done here.

import { focused } from "./typed-ahead"

const TEXTS = 'input:not([type="checkbox"], [type="radio"], [type="color"], [type="file"]), textarea'
const TEXT_FIELD = `${TEXTS}, [contenteditable="true"], [data-terminal]`
const FOCUSABLE = 'input, textarea, button, select, a[href], [tabindex], [contenteditable="true"]'

export const isTextField = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(TEXT_FIELD) !== null

/** Has the page answer a key or a press as if it came now. */
export function playAgain(event: KeyboardEvent | MouseEvent): void {
  if (event instanceof KeyboardEvent) press(event)
  else point(event)
}

/** What is dropped can be read only while that happens. */
export function keepDropped(event: DragEvent): void {
  const { types, files } = event.dataTransfer!
  const kept = new DataTransfer()
  for (const type of types) if (type !== "Files") kept.setData(type, event.dataTransfer!.getData(type))
  for (const file of files) kept.items.add(file)
  Object.defineProperty(event, "dataTransfer", { value: kept })
}

/** Writes into the field that has the focus. */
export function enterText(text: string): void {
  if (isTextField(document.activeElement)) document.execCommand("insertText", false, text)
}

/** Gives whether the browser would go on with it. */
function dispatch(target: Element, event: KeyboardEvent | MouseEvent): boolean {
  const again = new (event.constructor as typeof MouseEvent)(event.type, event)
  // How long a key was held counts.
  Object.defineProperty(again, "timeStamp", { value: event.timeStamp })
  return target.dispatchEvent(again)
}

function press(event: KeyboardEvent): void {
  const target = focused() as HTMLElement
  if (!dispatch(target, event) || event.type !== "keydown") return
  if (event.key === "Tab") goToField(target, event.shiftKey)
  else if (isTextField(target)) edit(event, target)
  else if (event.key === "Enter" && target.matches("button, summary, a[href]")) target.click()
  else if (event.key === " " && target.matches("button, summary, input")) target.click()
}

function edit({ key, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent, field: HTMLElement): void {
  const isHeld = ctrlKey || metaKey
  const by = isHeld || altKey ? "word" : "character"
  const go = (way: string, by: string) => getSelection()?.modify(shiftKey ? "extend" : "move", way, by)
  const erase = (way: "backward" | "forward") => {
    if (by === "word") getSelection()?.modify("extend", way, by)
    document.execCommand(way === "forward" ? "forwardDelete" : "delete")
  }
  if (key === "Backspace") erase("backward")
  else if (key === "Delete") erase("forward")
  else if (key === "ArrowLeft") go("left", by)
  else if (key === "ArrowRight") go("right", by)
  else if (key === "ArrowUp") go("backward", "line")
  else if (key === "ArrowDown") go("forward", "line")
  else if (key === "Home") go("backward", "lineboundary")
  else if (key === "End") go("forward", "lineboundary")
  else if (key === "Enter" && field instanceof HTMLInputElement) field.form?.requestSubmit()
  else if (key === "Enter") document.execCommand("insertLineBreak")
  else if (isHeld && key.toLowerCase() === "a") document.execCommand("selectAll")
  else if (key.length === 1 && !isHeld) enterText(key)
}

/** From where the focus is, or else from what was pressed. */
function goToField(focused: Element, isBack: boolean): void {
  const from = focused === document.body && held?.isConnected ? held : focused
  const isOpen = (one: HTMLElement) => one.tabIndex >= 0 && !one.matches(":disabled") && one.checkVisibility()
  const way = isBack ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const there = [...document.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (one) => isOpen(one) && from.compareDocumentPosition(one) & way,
  )
  there.at(isBack ? -1 : 0)?.focus()
}

/** What was pressed has the pointer until it is let go. */
let held: Element | null = null

function point(event: MouseEvent): void {
  const { type, clientX, clientY } = event
  const isDrag = type === "pointermove" || type === "pointerup" || type === "pointercancel"
  // What was built meanwhile may lie there now.
  const target = (isDrag && held?.isConnected && held) || document.elementFromPoint(clientX, clientY) || document.body
  if (type === "pointerdown") held = target
  const isOpen = dispatch(target, event)
  if (type !== "pointerdown" || !isOpen || !target.dispatchEvent(new MouseEvent("mousedown", event))) return
  const field = target.closest<HTMLElement>(FOCUSABLE)
  if (field) focusAt(field, clientX, clientY)
  else (document.activeElement as HTMLElement | null)?.blur()
}

function focusAt(field: HTMLElement, x: number, y: number): void {
  field.focus()
  const isText = field instanceof HTMLTextAreaElement || (field instanceof HTMLInputElement && field.matches(TEXTS))
  const place = isText ? document.caretPositionFromPoint(x, y) : null
  // Many fields are chosen whole as they are reached.
  if (!isText || place?.offsetNode !== field || field.selectionStart !== field.selectionEnd) return
  field.setSelectionRange(place.offset, place.offset)
}
