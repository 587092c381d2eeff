import { createSignal, type JSX, onCleanup, onMount, Show } from "solid-js"
import { bridge } from "../../host/bridge"
import { exportJobs } from "../export/jobs/export-jobs"
import { isRunning } from "../export/jobs/job-status"
import { Button } from "../ui/buttons/button"
import { takeEscape } from "../ui/escape"
import { Mark } from "../ui/icon"
import { Progress } from "../ui/notices/progress"
import { raise } from "../ui/top-layer"
import styles from "./update-entry.module.css"
import { cardOpen, closeCard, downloadUpdate, restartToUpdate, setCardOpen, type UpdateState, updates } from "./updates"

type Status = UpdateState["status"]

/** Stands in the title bar while there is something to say about an update, and opens the card that says it. */
export function UpdateEntry() {
  let entry!: HTMLSpanElement
  return (
    <Show when={entryLabel()}>
      {(label) => (
        <span ref={entry} class={styles.entry}>
          <button
            type="button"
            aria-haspopup="dialog"
            aria-expanded={cardOpen()}
            data-kind={updates()!.status.kind}
            style={{ "--done": `${percentOf(updates()!.status)}%` }}
            onClick={() => (cardOpen() ? closeCard() : setCardOpen(true))}
          >
            {label()}
          </button>
          <Show when={cardOpen()}>
            <Card state={updates()!} entry={entry} />
          </Show>
        </span>
      )}
    </Show>
  )
}

function entryLabel(): string | undefined {
  switch (updates()?.status.kind) {
    case "checking":
      return cardOpen() ? "Checking..." : undefined
    case "available":
    case "ready":
      return "Update"
    case "downloading":
      return "Downloading..."
    case "error":
    case "idle":
      return cardOpen() ? "Update" : undefined
    default:
      return undefined
  }
}

const TITLES: Partial<Record<Status["kind"], string>> = {
  checking: "Checking for Updates",
  available: "Update Available",
  downloading: "Downloading Update",
  ready: "Restart to Update",
  error: "Update Error",
}

function Card(props: { state: UpdateState; entry: HTMLElement }) {
  const status = () => props.state.status
  const title = () => TITLES[status().kind] ?? "Up to Date"
  const version = () => ("version" in status() ? (status() as { version: string }).version : props.state.current)
  onMount(() => {
    onCleanup(takeEscape(closeCard))
    const press = ({ target }: Event) => {
      if (!props.entry.contains(target as Node | null)) closeCard()
    }
    addEventListener("pointerdown", press, { capture: true })
    onCleanup(() => removeEventListener("pointerdown", press, { capture: true }))
  })
  return (
    <div ref={raise} popover="manual" role="dialog" class={styles.card} aria-label={title()}>
      <h2>{title()}</h2>
      <div class={styles.product}>
        <Mark size={30} />
        <p>
          <strong>Pelmor {version()}</strong>
          <br />
          Current Version: {props.state.current}
        </p>
      </div>
      <div aria-live="polite">
        <Message status={status()} />
      </div>
      <Buttons status={status()} />
    </div>
  )
}

function Message(props: { status: Status }): JSX.Element {
  return (
    <Show when={sentenceOf(props.status)} fallback={<DownloadProgress status={props.status} />}>
      {(sentence) => <p>{sentence()}</p>}
    </Show>
  )
}

function DownloadProgress(props: { status: Status }) {
  return (
    <Show when={props.status.kind === "downloading"}>
      <div class={styles.progress}>
        <Progress label="Download progress" value={percentOf(props.status) / 100} />
        {percentOf(props.status)}%
      </div>
    </Show>
  )
}

function sentenceOf(status: Status): string | undefined {
  switch (status.kind) {
    case "checking":
      return "Checking for updates, please wait..."
    case "idle":
      return "There are no updates currently available."
    case "error":
      return status.message
    case "available":
      return status.how === "download"
        ? "Download the new version, open it and drag Pelmor to Applications to replace this one."
        : undefined
    case "ready":
      return `Pelmor restarts to finish updating.${stoppedExports()}`
    default:
      return undefined
  }
}

function stoppedExports(): string {
  const count = exportJobs(bridge).all().filter(isRunning).length
  if (count === 0) return ""
  return count === 1
    ? " The export in progress stops and can be started again."
    : ` The ${count} exports in progress stop and can be started again.`
}

function Buttons(props: { status: Status }) {
  const [isRestarting, setRestarting] = createSignal(false)
  /** Somebody may first have to give a password. */
  async function restart(): Promise<void> {
    setRestarting(true)
    await restartToUpdate()
    setRestarting(false)
  }
  const later = () => <Button onClick={() => setCardOpen(false)}>Later</Button>
  return (
    <footer>
      <Show when={props.status.kind === "available" && props.status}>
        {(status) => (
          <>
            {later()}
            <Button kind="primary" onClick={downloadUpdate}>
              {status().how === "download" ? "Download" : "Update"}
            </Button>
          </>
        )}
      </Show>
      <Show when={props.status.kind === "ready"}>
        {later()}
        <Button kind="primary" disabled={isRestarting()} onClick={restart}>
          Restart
        </Button>
      </Show>
      <Show when={props.status.kind === "idle" || props.status.kind === "error"}>
        <Button kind="primary" onClick={closeCard}>
          OK
        </Button>
      </Show>
    </footer>
  )
}

const percentOf = (status: Status): number => (status.kind === "downloading" ? status.percent : 0)
