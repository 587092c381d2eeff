import { createUniqueId, For, Show } from "solid-js"
import { Button } from "../buttons/button"
import { type OpenQuestion, question } from "./ask"
import styles from "./confirm-host.module.css"
import { Dialog } from "./dialog"

/** Stands once in the page. */
export function ConfirmHost() {
  return (
    <Show when={question()} keyed>
      {(open) => <QuestionBox question={open} />}
    </Show>
  )
}

function QuestionBox(props: { question: OpenQuestion }) {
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
          <For each={list}>{(line) => <Line text={line} />}</For>
        </ul>
      </Show>
    </Dialog>
  )
}

/** The file's own name stays in view; its folder gives way. */
function Line(props: { text: string }) {
  const cut = () => Math.max(props.text.lastIndexOf("/"), props.text.lastIndexOf("\\")) + 1
  return (
    <li data-tip={props.text}>
      <span>{props.text.slice(0, cut())}</span>
      <b>{props.text.slice(cut())}</b>
    </li>
  )
}
