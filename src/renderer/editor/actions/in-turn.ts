import type { EditorProject } from "../project/editor-project"
import type { SourceEdits } from "../project/edits/source-edits"

/** `time` is where the playhead was when the edit was asked for. */
type Act = (project: EditorProject, time: number) => unknown

let last: Promise<unknown> = Promise.resolve()
let waiting = 0
/** Where the playhead was for each edit that is still to come. */
const asked = new Set<{ time: number }>()

/**
 * Has an edit work on what the one before it made, however quickly their keys are pressed, and at the playhead of its own
 * moment, wherever that has gone since.
 */
export const inTurn = (act: Act) => (project: EditorProject) => {
  const at = { time: project.playback.heading() }
  asked.add(at)
  return afterLast(async () => {
    await project.edits.caughtUp()
    asked.delete(at)
    return act(project, at.time)
  })
}

/** Moves the playhead along with an edit that was made there, also for those that were asked for at the same place. */
export function carryPlayhead({ playhead, playback }: EditorProject, from: number, to: number): void {
  for (const at of asked) if (at.time === from) at.time = to
  if (playhead.playing() || playback.heading() === from) playback.seekAfterEdit(to)
}

/** Takes back the last edit that was asked for, also one that is still to come. It needs no picture of that. */
export const undoInTurn = (edits: SourceEdits, isRedo = false) => afterLast(() => edits.undo(isRedo))

function afterLast(act: () => Promise<unknown>): Promise<unknown> {
  waiting++
  const done = last.then(act)
  last = done.catch(() => {}).finally(() => waiting--)
  return done
}

/** Whether the picture shows all that was asked for. */
export const isSettled = (edits: SourceEdits): boolean => waiting === 0 && edits.isCaughtUp()

/** The same for a key that can be held: it stops when the key is let go, not when all of its presses are made good. */
export function whileHeld(act: Act) {
  let isWaiting = false
  const takeTurn = inTurn((project, time) => {
    isWaiting = false
    return act(project, time)
  })
  return (project: EditorProject) => {
    if (isWaiting) return undefined
    isWaiting = true
    return takeTurn(project)
  }
}
