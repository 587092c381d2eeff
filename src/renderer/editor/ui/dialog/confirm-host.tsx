/*
 * Shows the question that `ask` has open as an alert dialog and hands the choice back through its
 * `answer`. That call settles the promise of `ask` and clears the signal, which takes the dialog
 * away.
 */
import { createUniqueId, For, Show } from "solid-js"
import { Button } from "../buttons/button"
import { PathText } from "../lists/path-text"
import { type OpenQuestion, question } from "./ask"
import styles from "./confirm-host.module.css"
import { Dialog } from "./dialog"

/** Stands once in the page. */
export function ConfirmHost() {
  // Keyed, so that a new question gets a new box: the box reads the parts of its question only
  // once, when it is made.
  return (
    <Show when={question()} keyed>
      {(open) => <QuestionBox question={open} />}
    </Show>
  )
}

function QuestionBox(props: { question: OpenQuestion }) {
  // Escape, a press beside the box and the cancel button all answer no.
  const { title, body, list, confirm, cancel = "Cancel", danger, confirmDefault, answer } = props.question
  const bodyId = createUniqueId()
  return (
    <Dialog
      title={title}
      role="alertdialog"
      describedBy={body && bodyId}
      width={400}
      closesOnPressBeside
      onClose={() => answer(false)}
      buttons={
        <>
          <Button autofocus={!confirmDefault} onClick={() => answer(false)}>
            {cancel}
          </Button>
          <Button autofocus={confirmDefault} kind={danger ? "danger" : "primary"} onClick={() => answer(true)}>
            {confirm}
          </Button>
        </>
      }
    >
      <Show when={body}>
        <p id={bodyId}>{body}</p>
      </Show>
      <Show when={list?.length}>
        <ul class={styles.list}>
          <For each={list}>
            {(line) => (
              <li>
                <PathText path={line} />
              </li>
            )}
          </For>
        </ul>
      </Show>
    </Dialog>
  )
}
