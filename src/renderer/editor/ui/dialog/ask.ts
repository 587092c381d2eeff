import { createSignal } from "solid-js"

export interface Question {
  title: string
  body?: string
  /** What the answer covers, such as files. */
  list?: readonly string[]
  /** Names the action on its button. */
  confirm: string
  cancel?: string
  /** The action destroys something. */
  danger?: boolean
  /** The action is the expected answer, so its button has the focus. */
  confirmDefault?: boolean
}

export interface OpenQuestion extends Question {
  answer: (yes: boolean) => void
}

const [question, setQuestion] = createSignal<OpenQuestion | null>(null)

/** The one that is open. */
export { question }

/** Asks the person; true for the action. Of two questions at once the older one is answered no. */
export function ask(asked: Question): Promise<boolean> {
  question()?.answer(false)
  return new Promise((resolve) => {
    const open: OpenQuestion = {
      ...asked,
      answer(yes) {
        if (question() === open) setQuestion(null)
        resolve(yes)
      },
    }
    setQuestion(open)
  })
}
