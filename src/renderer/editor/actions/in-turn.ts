import type { EditorProject } from "../project/editor-project"

type Act = (project: EditorProject) => unknown

let last: Promise<unknown> = Promise.resolve()
let waiting = 0

/** Has an edit work on what the one before it made, however quickly their keys are pressed. */
export const inTurn = (act: Act) => (project: EditorProject) =>
  afterLast(() => project.caughtUp().then(() => act(project)))

/** Takes back the last edit that was asked for, also one that is still to come. It needs no picture of that. */
export const undoInTurn = ({ undo }: Pick<EditorProject, "undo">, isRedo = false) => afterLast(() => undo(isRedo))

function afterLast(act: () => Promise<unknown>): Promise<unknown> {
  waiting++
  const done = last.then(act)
  last = done.catch(() => {}).finally(() => waiting--)
  return done
}

/** Whether the picture shows all that was asked for. */
export const isSettled = ({ isCaughtUp }: Pick<EditorProject, "isCaughtUp">): boolean => waiting === 0 && isCaughtUp()

/** The same for a key that can be held: it stops when the key is let go, not when all of its presses are made good. */
export function whileHeld(act: Act) {
  let isWaiting = false
  const takeTurn = inTurn((project) => {
    isWaiting = false
    return act(project)
  })
  return (project: EditorProject) => {
    if (isWaiting) return undefined
    isWaiting = true
    return takeTurn(project)
  }
}
