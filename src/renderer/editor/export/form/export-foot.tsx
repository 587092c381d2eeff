/*
 * Shows the last error, then either the start button or the question that an export is waiting on.
 * The form's signals decide which: missing media is matched before a name clash, and with neither
 * open the button is back. Answers go straight to the form, which starts again with them or drops
 * the question.
 */
import { type JSX, Match, Show, Switch } from "solid-js"
import { lackOf, offlineSentence } from "../../../../shared/export/offline"
import { Button } from "../../ui/buttons/button"
import { fileName } from "../file-path"
import styles from "./export-foot.module.css"
import type { Clash, ExportForm } from "./export-form"

/** What stands in the way of an export, and the button that starts it. */
export function ExportFoot(props: {
  /**
   * Holds the questions and the error; this component has no state of its own.
   */
  form: ExportForm
  /**
   * Disables the start button, as a start in progress does.
   */
  isEmpty: boolean
  /** Another action that begins with an export. */
  action?: { label: string; run: () => unknown }
  /** Why that didn't begin. */
  error?: string | null
}) {
  // Read once, so a different form needs a new foot; the signals inside it stay live.
  const { form } = props
  return (
    <footer class={styles.foot}>
      <Show when={form.error() ?? props.error}>
        {(error) => (
          <p class={styles.problem} role="alert">
            {error()}
          </p>
        )}
      </Show>
      <Switch
        fallback={
          <>
            <Show when={form.offline().length > 0}>
              <p class={styles.warning}>
                {offlineSentence(form.offline())}. Mend that first, or the file is written {lackOf(form.offline())}.
              </p>
            </Show>
            <Button
              kind="primary"
              class={styles.export}
              data-start=""
              disabled={form.isStarting() || props.isEmpty}
              onClick={() => (props.action ? props.action.run() : form.start())}
            >
              {form.isStarting() ? "Starting…" : (props.action?.label ?? "Export")}
            </Button>
          </>
        }
      >
        <Match when={form.offlineAsked()}>
          {(offline) => (
            <Question
              text={`${offlineSentence(offline())}. Export ${lackOf(offline())}?`}
              isProblem
              onStepBack={form.stepBack}
              cancel="Don't Export"
            >
              <Button onClick={form.exportAnyway}>Export Anyway</Button>
            </Question>
          )}
        </Match>
        <Match when={form.clash()}>
          {(clash) => (
            <Question text={clashText(clash())} onStepBack={form.stepBack} cancel="Cancel">
              <Show when={!clash().writing}>
                <Button onClick={() => form.start("replace")}>Replace</Button>
              </Show>
              <Button
                kind="primary"
                tip={`Writes ${fileName(clash().free)}`}
                ref={(button) => queueMicrotask(() => button.focus())}
                onClick={() => form.start("keep")}
              >
                Keep Both
              </Button>
            </Question>
          )}
        </Match>
      </Switch>
    </footer>
  )
}

/**
 * While another export writes the file, Replace isn't offered either, so the text has to say why.
 */
const clashText = ({ path, writing }: Clash) =>
  writing ? `${fileName(path)} is being exported just now.` : `${fileName(path)} is there already.`

/**
 * A question with its answers, where stepping back comes first and the caller's buttons follow.
 * Escape does the same as the cancel button.
 */
function Question(props: {
  text: string
  /**
   * Becomes an attribute for styling; undefined leaves the attribute out, where an empty string
   * would set it.
   */
  isProblem?: boolean
  cancel: string
  onStepBack: () => void
  children: JSX.Element
}) {
  return (
    <div
      class={styles.question}
      role="alertdialog"
      aria-label={props.text}
      data-problem={props.isProblem ? "" : undefined}
      on:keydown={(event) => {
        // Other keys pass through, so Tab and Enter still work on the buttons.
        if (event.key !== "Escape") return
        // Keeps the key from handlers further out, so one press closes the question and nothing
        // around it. The listener sits on the element itself, which lets it stop the event before
        // it bubbles up.
        event.stopPropagation()
        props.onStepBack()
      }}
    >
      <p>{props.text}</p>
      <div>
        {/* The last answer stands where Export was: a second press goes on with it, and takes nothing back. */}
        <Button onClick={() => props.onStepBack()}>{props.cancel}</Button>
        {props.children}
      </div>
    </div>
  )
}
