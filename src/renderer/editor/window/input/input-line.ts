import { isSettled, settled } from "../../actions/in-turn"
import { currentProject } from "../../commands/command"
import type { EditorProject } from "../../project/editor-project"
import { isLeftToBrowser, isStep, needsFilm } from "./needs-film"
import { enterText, isTextField, keepDropped, playAgain } from "./play-again"
import { type TypedAhead, typeAhead } from "./typed-ahead"

const HEARD = [
  ...["keydown", "keyup", "pointerdown", "pointermove", "pointerup", "pointercancel"],
  ...["click", "dblclick", "auxclick", "contextmenu", "drop"],
]

/** What a hand did, and where the playhead was if it moved by itself. */
interface Input {
  event: KeyboardEvent | MouseEvent
  time?: number
  /** For a press on a field: what is typed before that is reached. */
  typed?: TypedAhead
}

/**
 * Quick hands are ahead of the picture. What they do while an edit is still on its way to it waits in one line, and each
 * is answered once the film shows what those before it made. So every command and gesture meets the film, the playhead,
 * the selection and the tool that its person counted on, and none has to remember them. To be installed before all others
 * that hear of keys and presses.
 */
export function installInputLine(): void {
  for (const type of HEARD) addEventListener(type, hear as (event: Event) => void, { capture: true })
}

/** A text is what an input method wrote for a field whose press is in the line. */
const line: (Input | string)[] = []
let typed: TypedAhead | undefined
/** Steps of the playhead at the head of the line that were made at once, and where they led. */
let ahead = { steps: 0, to: 0 }

function hear(event: KeyboardEvent | MouseEvent): void {
  const project = currentProject()
  if (!project || !event.isTrusted || isLeftToBrowser(event)) return
  if (typed?.writes(event)) {
    event.stopImmediatePropagation()
    return
  }
  if (line.length === ahead.steps && !needsFilm(event, project)) return
  if (line.length === 0 && isSettled(project.edits)) return
  event.stopImmediatePropagation()
  event.preventDefault()
  if (event instanceof DragEvent) keepDropped(event)
  if (!stepAhead(event, project) && isHeldKey(event)) return
  const time = project.playhead.playing() ? project.playhead.time() : undefined
  line.push({ event, time, typed: catchTyped(event) })
  if (line.length === 1) void answerAll()
}

/** A key that is held stops when it is let go, not when all of its presses are made good. */
function isHeldKey(event: KeyboardEvent | MouseEvent): boolean {
  const last = line.length > ahead.steps ? line.at(-1) : undefined
  return isRepeat(event) && typeof last === "object" && isRepeat(last.event)
}

const isRepeat = (event: KeyboardEvent | MouseEvent) => event instanceof KeyboardEvent && event.repeat

/** After a press elsewhere, or a key that leaves the field, the next letter may be a shortcut. */
function catchTyped(event: KeyboardEvent | MouseEvent): TypedAhead | undefined {
  const isPress = event.type === "pointerdown"
  if (!isPress && !(event instanceof KeyboardEvent && /^(Enter|Tab|Escape)$/.test(event.key))) return undefined
  typed?.end()
  typed = isPress && isTextField(event.target) ? typeAhead((text) => line.push(text)) : undefined
  return typed
}

async function answerAll(): Promise<void> {
  for (let input = line[0]; input !== undefined; input = line[0]) {
    const project = currentProject()
    if (project && typeof input === "object") await moment(input, project)
    if (ahead.steps > 0) settleSteps(project)
    else answer(line.shift()!, project)
  }
}

/** Waits until it is an input's turn. */
async function moment({ event, typed: own }: Input, project: EditorProject): Promise<void> {
  while (needsFilm(event, project)) {
    await settled(project.edits)
    // What the last one asked for may only begin now, or have something left to do with what it made.
    await new Promise((next) => setTimeout(next))
    if (isSettled(project.edits)) break
  }
  await own?.wholeWord()
}

function answer(input: Input | string, project: EditorProject | undefined): void {
  if (typeof input === "string") {
    enterText(input)
    return
  }
  const { event, time, typed: own } = input
  own?.end()
  if (own === typed) typed = undefined
  // Whoever has left the film meanwhile does nothing more there.
  if (!project) return
  if (time === undefined) playAgain(event)
  else project.playhead.asOf(time, () => playAgain(event))
}

/** The playhead steps at once where nothing but edits stands before that: only they can take it elsewhere. */
function stepAhead(event: KeyboardEvent | MouseEvent, project: EditorProject): boolean {
  const { playhead, playback, picture } = project
  if (line.length > ahead.steps || playhead.playing() || !isStep(event, project)) return false
  const from = playback.heading()
  playAgain(event)
  const to = playback.heading()
  // Where the film ends, it may go on once the edit is there.
  if (to >= picture.duration()) playback.setTime(from)
  else ahead = { steps: ahead.steps + 1, to }
  return to < picture.duration()
}

/** Where an edit has taken the playhead elsewhere, the steps begin again from there. */
function settleSteps(project: EditorProject | undefined): void {
  if (project?.playback.heading() === ahead.to) line.splice(0, ahead.steps)
  ahead = { steps: 0, to: 0 }
}
