/*
 * Draws the controls under the message field and passes what is chosen to the session or to the
 * composer around it. Agent, model, approval and stopping go straight to the session, while
 * attaching and sending go through the callbacks, since the draft is not known here. Whether a
 * turn is running decides between a lone Send button and Stop, which Send now may join.
 */
import { Show } from "solid-js"
import { IS_MAC } from "../../commands/keys/labels"
import { IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { Select } from "../../ui/menu/select"
import type { ChatSession } from "../session/chat-session"
import { filled } from "../view/filled"
import { AgentMenu } from "./agent-menu"
import styles from "./composer.module.css"

/** They send a message into the running turn. */
export const STEER_KEYS = `${IS_MAC ? "⌘" : "Ctrl+"}Enter`

interface ToolsProps {
  /**
   * `stop` and `pickModel` are handed to the controls as bare functions, so they must work without
   * `this`.
   */
  session: ChatSession
  /** There is nothing to send. */
  isEmpty: boolean
  attach: () => void
  /**
   * With `steer` true the message goes into the running turn; without it, it is sent in the usual
   * way. The buttons wrap the call, so that a click event can't arrive as `steer`.
   */
  submit: (steer?: boolean) => void
}

/** The row below the field: which agent answers, what it may do unasked, and Send or Stop. */
export function Tools(props: ToolsProps) {
  const { session } = props
  // These are functions, not values: calling them in the markup is what makes the row change when
  // a turn starts or ends.
  const { running, current, canSteer } = session
  // The model list shows only when the current agent has models, and its empty value is the choice
  // of no particular one. During a turn Stop stays in place even with an empty field; Send now
  // needs both something to send and an agent that can be steered.
  return (
    <div class={styles.tools}>
      <IconButton icon="attach" label="Attach files" onClick={props.attach} />
      <AgentMenu session={session} />
      <Show when={filled(current()?.models)}>
        {(models) => (
          <Select
            class={styles.model}
            title="Model"
            above
            value={session.model()}
            options={[
              { value: "", label: "Default model" },
              ...models().map(({ id, label }) => ({ value: id, label })),
            ]}
            onChange={session.pickModel}
          />
        )}
      </Show>
      <button
        type="button"
        class={styles.approval}
        aria-pressed={session.autoApprove()}
        data-tip={
          session.autoApprove()
            ? "Auto-approve: the agent runs commands on this machine without asking. Select to have it ask first."
            : "Ask first: the agent asks before it runs a command. Select to let it run without asking."
        }
        onClick={() => session.setAuto(!session.autoApprove())}
      >
        <Icon name="shield" size={14} />
        <span>{session.autoApprove() ? "Auto-approve" : "Ask first"}</span>
      </button>
      <div class={styles.send}>
        <Show
          when={running()}
          fallback={
            <IconButton
              icon="send"
              label="Send"
              tip="Send (Enter)"
              data-primary=""
              disabled={props.isEmpty}
              onClick={() => props.submit()}
            />
          }
        >
          <Show when={!props.isEmpty && canSteer()}>
            <IconButton
              icon="send"
              label="Send now"
              tip={`Send now, into the running turn (${STEER_KEYS})`}
              onClick={() => props.submit(true)}
            />
          </Show>
          <IconButton
            icon="square"
            fill
            iconSize={12}
            label="Stop"
            tip="Stop (Esc twice)"
            data-stop=""
            onClick={session.stop}
          />
        </Show>
      </div>
    </div>
  )
}
