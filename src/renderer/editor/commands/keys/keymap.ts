import { exportShown, searchOpen } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { isDragging } from "../../ui/pointer-drag"
import { commandOf, type Edited, isSubstituted, run } from "../command"
import { allBindings, type Binding } from "./bindings"
import { pressed } from "./match"
import {
  isBehindDialog,
  isForProgram,
  isTextSelected,
  isTyping,
  placeOf,
  placeOfKey,
  pressesControl,
} from "./press-targets"

/** Space that is held this long, or with the pointer pressed, is the Hand tool; a shorter press plays. */
const HOLD_MS = 200

/** Has an open project answer its keys; gives the operation that stops it. */
export function installKeymap(project: EditorProject): () => void {
  let pressedAt: number | undefined
  let holding: ReturnType<typeof setTimeout> | undefined
  let hasGrabbed = false

  function down(event: KeyboardEvent): void {
    if (event.key === "Escape" && leavePanel(event.target)) {
      event.preventDefault()
      project.workplace.workAt("beside")
      return
    }
    if (isTyping(event.target) || pressesControl(event) || isBehindDialog()) return
    // A conversation scrolls by its keys. Escape gives back the room that it takes.
    if (placeOf(event.target) === "agent" && event.key !== "Escape") return
    if (event.code !== "Space" && event.key !== " ") {
      answer(event, project)
      return
    }
    event.preventDefault()
    if (event.repeat || pressedAt !== undefined) return
    // By the clock of the keyboard: a busy page may hear of both at once.
    pressedAt = event.timeStamp
    holding = setTimeout(() => project.tools.setSpaceHand(true), HOLD_MS)
  }

  function grab(): void {
    if (pressedAt === undefined) return
    hasGrabbed = true
    project.tools.setSpaceHand(true)
  }

  function up(event: KeyboardEvent): void {
    if ((event.code !== "Space" && event.key !== " ") || pressedAt === undefined) return
    const isTap = !hasGrabbed && event.timeStamp - pressedAt < HOLD_MS && !isTyping(event.target)
    release()
    if (isTap) run("play.toggle")
  }

  function release(): void {
    clearTimeout(holding)
    pressedAt = undefined
    hasGrabbed = false
    project.tools.setSpaceHand(false)
  }

  const listening = new AbortController()
  const options = { signal: listening.signal }
  addEventListener("keydown", down, options)
  addEventListener("keyup", up, options)
  // Before what is pressed asks which tool it is.
  addEventListener("pointerdown", grab, { ...options, capture: true })
  addEventListener("blur", release, options)
  return () => {
    listening.abort()
    release()
  }
}

const LED_TO = ["left", "right", "bottom"].map((part) => `[data-part=${part}]`).concat("[data-part=agent] textarea")

/** Escape gives the keys back to the film from the panel that they were led to. In a terminal it is the program's. */
function leavePanel(target: EventTarget | null): boolean {
  const isInPanel = target instanceof HTMLElement && target.closest(`${LED_TO}`) && !target.closest("[data-terminal]")
  if (isInPanel) target.blur()
  return Boolean(isInPanel)
}

/** Answers the keys that work on every page, before any panel hears of them. */
export function installGlobalKeys(): () => void {
  const down = (event: KeyboardEvent) => {
    const binding = pressed(allBindings(), event, ({ isEverywhere }) => isEverywhere === true)
    if (!binding?.command || isForProgram(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // The search is left by the key that opened it, and leads on. Any other dialog wants to be answered first.
    if (!event.repeat && (searchOpen() || !isBehindDialog())) run(binding.command)
  }
  addEventListener("keydown", down, { capture: true })
  return () => removeEventListener("keydown", down, { capture: true })
}

/** Every list and text has these of its own, so they are about clips only where those are what people work with. */
const OF_THE_PLACE: ReadonlySet<string | undefined> = new Set([
  ...["edit.cut", "edit.copy", "edit.paste", "edit.pasteInsert", "edit.duplicate"],
  ...["edit.delete", "edit.rippleDelete", "edit.selectAll"],
])

/** In the middle of a drag, an edit would work on clips that aren't where they seem to be. */
const RESTS_IN_DRAGS: ReadonlySet<Edited | undefined> = new Set<Edited>(["clips", "history"])
/** Behind the Export page nobody would see what these do. */
const RESTS_ON_EXPORT: ReadonlySet<Edited | undefined> = new Set<Edited>(["clips", "markers", "tools"])

function rests(binding: Binding, event: KeyboardEvent, project: EditorProject): boolean {
  const edits = binding.command === undefined ? binding.edits : commandOf(binding.command)?.edits
  if ((isDragging() && RESTS_IN_DRAGS.has(edits)) || (exportShown() && RESTS_ON_EXPORT.has(edits))) return true
  if (edits && placeOf(event.target) === "agent") return true
  const place = placeOfKey(event, project.workplace.place())
  if (place === "picture" || place === "timeline") return false
  if (binding.command === "edit.copy" && isTextSelected()) return true
  const isOther = place === "apart" || place === "agent"
  // What is picked there may be deleted by the same command.
  return isOther && OF_THE_PLACE.has(binding.command) && !isSubstituted(binding.command!, project)
}

/** Runs the first binding that matches. */
function answer(event: KeyboardEvent, project: EditorProject): void {
  const binding = pressed(allBindings(), event, ({ when, isEverywhere }) => !isEverywhere && (when?.(project) ?? true))
  if (!binding) return
  if (rests(binding, event, project)) {
    // The browser may still copy a message, but not select every word of the page.
    if (binding.command === "edit.selectAll") event.preventDefault()
    return
  }
  event.preventDefault()
  if (event.repeat && !binding.repeat) return
  if (binding.run) binding.run(project, event)
  else run(binding.command!)
}
