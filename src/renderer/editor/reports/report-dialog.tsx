/*
 * Holds the form for reporting a problem, from the command that opens it to the message of thanks.
 * openReport flips a signal of the module, and ReportDialog builds a ReportForm for as long as it
 * is true. The form gathers its fields into one input, which the preview, the direct sending and
 * the email all use. Both ways of sending run through finish, which guards against empty and
 * doubled reports. Which of them is offered depends on the shared diagnostics.
 */
import { createSignal, type JSX, Show } from "solid-js"
import { REPORT_AREAS } from "../../../shared/reports/areas"
import { bridge } from "../../host/bridge"
import { Button } from "../ui/buttons/button"
import { Dialog } from "../ui/dialog/dialog"
import { Checkbox } from "../ui/fields/checkbox"
import { TextArea } from "../ui/fields/text/text-area"
import { Select } from "../ui/menu/select"
import { attempt, notify } from "../ui/toast"
import { diagnostics } from "./diagnostics"
import styles from "./report-dialog.module.css"
import { whereInEditor } from "./where"

/**
 * The label doubles as the value, so the report names the area just as the person read it in the
 * menu.
 */
const AREAS = REPORT_AREAS.map((area) => ({ value: area, label: area }))
const STEPS = "1. Opened a project\n2. Dragged a clip onto the timeline\n3. ..."

/**
 * It lives outside the component, so that a menu command can open the form without a reference to
 * it.
 */
const [isOpen, setOpen] = createSignal(false)

export const openReport = () => setOpen(true)

/** Stands once in the window, above every page. */
export function ReportDialog() {
  return (
    <Show when={isOpen()}>
      <ReportForm onClose={() => setOpen(false)} />
    </Show>
  )
}

/**
 * Built anew at each opening, since the Show around it drops it on closing. The fields therefore
 * start empty, and what was typed goes with Cancel.
 */
function ReportForm(props: { onClose: () => void }) {
  // Taken once as the form opens, so the report names the place from which it was begun.
  const where = whereInEditor()
  const [actual, setActual] = createSignal("")
  const [steps, setSteps] = createSignal("")
  const [expected, setExpected] = createSignal("")
  const [area, setArea] = createSignal<(typeof REPORT_AREAS)[number]>()
  const [includeDiagnostics, setIncludeDiagnostics] = createSignal(true)
  const [preview, setPreview] = createSignal<string | null>(null)
  const [isBusy, setBusy] = createSignal(false)

  const address = () => diagnostics()?.supportAddress
  // False while the diagnostics are still unknown, so Send Report appears only after a definite
  // yes.
  const canSend = () => diagnostics()?.available === true
  // Only the first question is required, and spaces or line breaks alone do not answer it.
  const isReady = () => !isBusy() && actual().trim() !== ""
  const tip = () => (actual().trim() === "" ? "Say what happened first" : undefined)
  // Built afresh on each call from the current fields. Preview and sending share it, which keeps
  // what is shown equal to what goes out.
  const input = () => ({
    ...{ actual: actual(), steps: steps(), expected: expected(), area: area(), where },
    includeDiagnostics: includeDiagnostics(),
  })

  /** What is shown is what would be sent, so it goes with the next change. */
  function changed<Value>(set: (value: Value) => unknown): (value: Value) => void {
    // Wraps a setter for use as an input handler. A field that joins the report needs this wrapper
    // too, or an open preview would show the older input.
    return (value) => {
      set(value)
      setPreview(null)
    }
  }

  // Null means hidden, so a second press clears the text, and the next one asks the main process
  // for a new preview.
  const togglePreview = () =>
    preview() === null
      ? attempt(async () => setPreview(await bridge.invoke("app:report-preview", input())))
      : setPreview(null)

  // Shared by both ways of sending; work does the sending and returns the words of thanks.
  async function finish(work: () => Promise<string>): Promise<void> {
    // Submitting the dialog does not pass through the disabled buttons, so the check is repeated
    // here. It also stops a second report while the first is on its way.
    if (!isReady()) return
    setBusy(true)
    await attempt(async () => {
      const thanks = await work()
      // Reached only if work succeeded: a failed sending skips this and leaves the form open with
      // its text.
      props.onClose()
      notify(thanks)
    })
    setBusy(false)
  }

  const send = () =>
    finish(async () => {
      await bridge.invoke("app:report-send", input())
      return "Report sent. Thank you."
    })
  const email = () =>
    finish(async () => {
      // The answer may be empty, and then the message does not ask for a file to be attached.
      const file = await bridge.invoke("app:report-email", input())
      return file
        ? `Your mail app opened the email. Attach the report file Pelmor just showed, then send it. No mail app? Write to ${address()} and attach the file.`
        : `Your mail app opened the email. No mail app? Write to ${address()}.`
    })

  // Submitting prefers the direct way, falls back to email, and does nothing if neither is there.
  // The buttons follow the same order: email is the primary one only when direct sending is not
  // possible.
  return (
    <Dialog
      title="Report a Problem"
      width={560}
      closesOnPressBeside
      onClose={props.onClose}
      onSubmit={() => (canSend() ? send() : address() && email())}
      buttons={
        <>
          <Button kind="link" class={styles.first} onClick={togglePreview}>
            {preview() === null ? "Show What's Included" : "Hide What's Included"}
          </Button>
          <Button onClick={props.onClose}>Cancel</Button>
          <Show when={address()}>
            <Button kind={canSend() ? "plain" : "primary"} disabled={!isReady()} tip={tip()} onClick={email}>
              Email Report
            </Button>
          </Show>
          <Show when={canSend()}>
            <Button kind="primary" disabled={!isReady()} tip={tip()} onClick={send}>
              {isBusy() ? "Sending..." : "Send Report"}
            </Button>
          </Show>
        </>
      }
    >
      <Question label="What happened?">
        <TextArea
          label="What happened?"
          rows={3}
          value={actual()}
          onInput={changed(setActual)}
          placeholder="The problem, as you saw it."
        />
      </Question>
      <Question label="What were you doing? (optional)">
        <TextArea
          label="What were you doing?"
          rows={3}
          value={steps()}
          onInput={changed(setSteps)}
          placeholder={STEPS}
        />
      </Question>
      <Question label="What did you expect instead? (optional)">
        <TextArea label="What did you expect instead?" rows={2} value={expected()} onInput={changed(setExpected)} />
      </Question>
      <Question label="Part of Pelmor (optional)">
        <Select
          title="Part of Pelmor"
          value={area()}
          options={AREAS}
          placeholder="Choose..."
          onChange={changed(setArea)}
        />
      </Question>
      <Checkbox checked={includeDiagnostics()} onChange={changed(setIncludeDiagnostics)}>
        Include system details and the recent log
      </Checkbox>
      <div class={styles.notes}>
        <p>{whereItGoes(address(), canSend())}</p>
        <p>Folders in your home and project names are replaced, and so are keys, tokens and email addresses.</p>
      </div>
      <Show when={preview() !== null}>
        <textarea
          ref={(shown) => queueMicrotask(() => shown.scrollIntoView({ block: "nearest" }))}
          class={styles.preview}
          aria-label="What the report contains"
          readonly
          rows={10}
          value={preview()!}
        />
      </Show>
    </Dialog>
  )
}

/**
 * The caption is a plain span that is tied to no field, which is why the fields inside carry a
 * label of their own.
 */
function Question(props: { label: string; children: JSX.Element }) {
  return (
    <div class={styles.question}>
      <span>{props.label}</span>
      {props.children}
    </div>
  )
}

/**
 * Words the note for the four cases of address and direct sending. With both, it names the email
 * first, then the direct way, then the promise; with neither, it says only that there is nowhere
 * to send to.
 */
function whereItGoes(address: string | undefined, canSend: boolean): string {
  const promise = "Nothing leaves until you send it."
  if (!address) {
    return canSend
      ? `Send Report sends it straight to Pelmor's developers. ${promise}`
      : "This build of Pelmor has no address to send reports to."
  }
  const mail = `Email Report opens a new email to ${address} in your mail app, with the report written in and the full report file shown to attach.`
  return `${mail}${canSend ? " Send Report sends it straight to Pelmor's developers instead." : ""} ${promise}`
}
