import { ask, type Question } from "./ask"

type Reason = () => Question | undefined

const reasons = new Set<Reason>()

/** A window that is closed in the middle of something asks first. */
export const askBeforeClosing = (reason: Reason): void => void reasons.add(reason)

/** A browser could only say that something isn't saved. The shell has the window stay, and it asks in its own words. */
export function installClosing(close: () => Promise<unknown>): void {
  const questions = () => [...reasons].flatMap((reason) => reason() ?? [])
  addEventListener("beforeunload", (event) => {
    if (questions().length === 0) return
    event.preventDefault()
    setTimeout(async () => {
      for (const question of questions()) if (!(await ask(question))) return
      await close()
    })
  })
}
