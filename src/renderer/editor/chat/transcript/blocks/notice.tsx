/*
 * Shows a notice in the transcript, as one quiet line or, for an error, as a box with a title, a
 * hint and buttons. The raw error text and the agent it came from go through explainError, which
 * supplies the wording and the actions to offer. A chosen action goes up to the parent through
 * act; showing the details and copying the text are dealt with here.
 */
import { createSignal, For, Show } from "solid-js"
import { HARNESS_LABELS } from "../../../../../shared/chat/harness-info"
import type { NoticeItem } from "../../../../../shared/chat/transcript"
import { Button } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { Said } from "../../../ui/notices/said"
import { useChatView } from "../../view/chat-view"
import { type ErrorAction, explainError } from "../../wording/explain-error"
import styles from "./notice.module.css"
import { TextBlock } from "./text-blocks"

/**
 * Typed by ErrorAction, so a new action won't compile until it has a label here.
 */
const ACTION_LABEL: Readonly<Record<ErrorAction, string>> = {
  retry: "Try again",
  continue: "Continue",
  recheck: "Re-check agents",
  "new-chat": "New chat",
}

interface NoticeProps {
  item: NoticeItem
  /** What it offers still helps. */
  isNewest: boolean
  /**
   * Carries out the chosen action; the notice itself changes nothing when it is pressed.
   */
  act: (action: ErrorAction) => void
}

/** What the app or the agent program has to say. An error says first what to do. */
export function Notice(props: NoticeProps) {
  return (
    <Show
      when={props.item.level === "error"}
      fallback={
        <p class={styles.quiet}>
          <Said text={props.item.text} />
        </p>
      }
    >
      <Failed {...props} />
    </Show>
  )
}

/**
 * Actions show only on the newest notice, while the details and the copy button stay on older
 * ones. The first action becomes the primary button, so the order that explainError gives them in
 * matters. Both the details and the copy hold the raw text, not the explained wording.
 */
function Failed(props: NoticeProps) {
  const { session } = useChatView()
  const [hasDetails, setDetails] = createSignal(false)
  const explained = () => {
    // An item that names no agent program is explained as if it came from the session's current
    // one.
    const id = props.item.harness ?? session.harness()
    // An agent that isn't in the list, or has no models listed, counts as having none; the two
    // defaults keep this from throwing.
    const { models = [] } = session.harnesses().find((agent) => agent.id === id) ?? {}
    return explainError(props.item.text, { id, label: HARNESS_LABELS[id], hasModels: models.length > 0 })
  }
  return (
    <fieldset class={styles.error} aria-label={explained().title}>
      <h3>
        <Icon name="error" size={15} />
        {explained().title}
      </h3>
      <p>
        <Said text={explained().hint} />
      </p>
      <div>
        <Show when={props.isNewest}>
          <For each={explained().actions}>
            {(action, i) => (
              <Button kind={i() === 0 ? "primary" : "plain"} onClick={() => props.act(action)}>
                {ACTION_LABEL[action]}
              </Button>
            )}
          </For>
        </Show>
        <button type="button" aria-expanded={hasDetails()} onClick={() => setDetails(!hasDetails())}>
          {hasDetails() ? "Hide details" : "Details"}
        </button>
        <button type="button" onClick={() => void navigator.clipboard.writeText(props.item.text).catch(() => {})}>
          Copy error
        </button>
      </div>
      <Show when={hasDetails()}>
        <TextBlock text={props.item.text} />
      </Show>
    </fieldset>
  )
}
