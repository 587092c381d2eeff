// Which inputs are about the film as the edits before them make it, and so have to wait for that.

import { isJumping } from "../../actions/in-turn"
import { commandOf } from "../../commands/command"
import { allBindings, type Binding } from "../../commands/keys/bindings"
import { isModifierKey, pressed } from "../../commands/keys/match"
import { isBehindDialog, isTyping, placeOf, placeOfKey, pressesControl } from "../../commands/keys/press-targets"
import type { EditorProject } from "../../project/editor-project"
import { focused } from "./typed-ahead"

/** Conversations, programs, texts of their own, and how the window is laid out. */
const BESIDE_FILM = '[data-place="agent"], [data-terminal], [contenteditable="true"], [role="tab"], [role="separator"]'
/** Only a real press moves these. */
const MOVED_BY_BROWSER = '[draggable="true"], input[type="range"]'
/** They show the film in another way, or play it. */
const VIEWS = /^(view|layout|help|timeline)\.|^play\.(toggle|shuttle|loop)/
const STEPS = /^play\.(prevFrame|nextFrame|backSecond|forwardSecond)$/

export function needsFilm(event: KeyboardEvent | MouseEvent, project: EditorProject): boolean {
  // An edit may wait for the answer.
  if (isBehindDialog()) return false
  if (event instanceof KeyboardEvent) return event.type === "keydown" && isKeyForFilm(event, project)
  const { type, target } = event
  if (!(target instanceof Element)) return false
  // The press before it went to the browser.
  if (/click$/.test(type)) return target.closest(MOVED_BY_BROWSER) !== null
  if (type !== "pointerdown" && type !== "drop") return false
  // Who is typing there already goes on.
  return !target.closest(BESIDE_FILM) && !(isTyping(target) && target === focused())
}

function isKeyForFilm(event: KeyboardEvent, project: EditorProject): boolean {
  const target = focused()
  if (isTyping(target) || placeOf(target) === "agent" || isModifierKey(event)) return false
  if (event.key === " ") return pressesControl(event)
  const binding = bindingOf(event, project)
  if (!binding) return true
  if (binding.command === undefined) return placeOfKey(event, project.workplace.place()) !== "source"
  if (binding.command === "edit.undo") return !isJumping("back")
  if (binding.command === "edit.redo") return !isJumping("on")
  return commandOf(binding.command)?.edits !== "tools" && !VIEWS.test(binding.command)
}

/** Whether a key moves the playhead by as much in any film. */
export function isStep(event: Event, project: EditorProject): event is KeyboardEvent {
  if (!(event instanceof KeyboardEvent) || event.type !== "keydown" || focused() !== document.body) return false
  // On the picture an arrow key moves what is selected, and that may be something else by then.
  return project.workplace.place() !== "picture" && STEPS.test(bindingOf(event, project)?.command ?? "")
}

const bindingOf = (event: KeyboardEvent, project: EditorProject): Binding | undefined =>
  pressed(allBindings(), event, ({ when }) => when?.(project) ?? true)

export function isLeftToBrowser({ type, target, buttons }: Event & { buttons?: number }): boolean {
  if (type === "pointermove" && buttons === 0) return true
  if (type === "drop") return isTyping(target)
  return type.startsWith("pointer") && target instanceof Element && target.closest(MOVED_BY_BROWSER) !== null
}
