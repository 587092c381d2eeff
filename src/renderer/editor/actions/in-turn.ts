import type { EditorProject } from "../project/editor-project"

type Act = (project: EditorProject) => unknown

let last: Promise<unknown> = Promise.resolve()
let waiting = 0

/** Has an edit work on what the one before it made, however quickly their keys are pressed. */
export const inTurn = (act: Act) => (project: EditorProject) => {
  waiting++
  const done = last.then(() => project.caughtUp()).then(() => act(project))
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
