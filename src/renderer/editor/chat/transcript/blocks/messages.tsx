/*
 * Draws the spoken parts of a chat: what the person sent, what the agent replied or thought, and
 * the questions already settled. User messages and replies lean on the shared chat view, for
 * editing a message again and for links. Whether a long user message shows whole is kept in its
 * component and starts over when that is made anew, while a thought goes through Disclosure, which
 * keeps its open state in the view under the item's id.
 */
import { createSignal, For, Show } from "solid-js"
import type { QuestionItem, TextItem, UserItem } from "../../../../../shared/chat/transcript"
import { IconButton } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { Markdown } from "../../markdown/markdown"
import { attachmentOf } from "../../session/draft"
import { useChatView } from "../../view/chat-view"
import { CopyButton } from "../../view/copy-button"
import { Spinner } from "../../view/spinner"
import { Thumb } from "../../view/thumb"
import { WrappedPath } from "../../view/wrapped-path"
import { Disclosure } from "./disclosure"
import styles from "./messages.module.css"

/** A longer message shows its beginning first. */
const CLAMP_LINES = 8
/**
 * Needed beside the line count, since one paragraph without a line break can still fill the
 * screen.
 */
const CLAMP_CHARS = 900

/** What the person wrote. */
export function UserMessage(props: { item: UserItem }) {
  const view = useChatView()
  const [isWhole, setWhole] = createSignal(false)
  // Either limit is enough, and both are strict: 8 lines or 900 characters show whole, while 9
  // short lines bring the clamp and the button. Clamping only sets an attribute for the
  // stylesheet, so the full text stays in the page.
  const isLong = () => props.item.text.length > CLAMP_CHARS || props.item.text.split("\n").length > CLAMP_LINES
  const files = () => (props.item.attachments ?? []).map(attachmentOf)
  const context = () => props.item.context ?? []
  return (
    <article class={styles.user} data-steer={props.item.steer ? "" : undefined}>
      <Show when={props.item.steer}>
        <small>Sent during the turn</small>
      </Show>
      <div class={styles.tools}>
        <CopyButton label="Copy message" tip="Copy message" text={props.item.text} />
        <IconButton icon="edit" iconSize={14} label="Edit and send again" onClick={() => view.editAgain(props.item)} />
      </div>
      <div class={styles.bubble}>
        <Show when={props.item.text}>
          <p dir="auto" data-clamped={isLong() && !isWhole() ? "" : undefined}>
            {props.item.text}
          </p>
        </Show>
        <Show when={isLong()}>
          <button type="button" class={styles.more} onClick={() => setWhole(!isWhole())}>
            {isWhole() ? "Show less" : "Show more"}
          </button>
        </Show>
        <Show when={context().length + files().length > 0}>
          <ul class={styles.chips}>
            <For each={context()}>
              {(line) => (
                <li data-tip="What the editor showed, sent with this message">
                  <Icon name="eye" size={13} />
                  <span>{line}</span>
                </li>
              )}
            </For>
            <For each={files()}>
              {(file) => (
                <li data-tip={file.path}>
                  <Thumb file={file} />
                  <span>{file.name}</span>
                </li>
              )}
            </For>
          </ul>
        </Show>
      </div>
    </article>
  )
}

export function Reply(props: { item: TextItem }) {
  return <Markdown text={props.item.text} links={useChatView()} />
}

/**
 * While the thought is live its label holds no excerpt; once it is done, the first line stands
 * after "Thought".
 */
export function Thinking(props: { item: TextItem; isLive: boolean }) {
  // Trimmed so that a leading blank line can't leave the label without an excerpt, and so that a
  // thought of mere whitespace can't be opened. The body still shows the text untrimmed.
  const thought = () => props.item.text.trim()
  return (
    <Disclosure
      id={props.item.id}
      icon={props.isLive ? <Spinner label="Thinking" /> : <Icon name="thinking" size={14} />}
      label={
        <>
          {props.isLive ? "Thinking" : "Thought"} <Show when={!props.isLive}>{thought().split("\n", 1)[0]}</Show>
        </>
      }
      canOpen={thought() !== ""}
    >
      <p dir="auto" class={styles.thought}>
        {props.item.text}
      </p>
    </Disclosure>
  )
}

/** What was asked, and what the person said to it. */
export function Answered(props: { item: QuestionItem }) {
  // Read once, outside any tracking, so the row keeps the answers that it was made with.
  const { questions, answers, permission } = props.item
  return (
    <div class={styles.answered}>
      <For each={questions}>
        {({ id, header, question, options }) => {
          // An empty list here has two causes, told apart below: without any answers the question
          // reads "Skipped", with answers but none for this id it reads "No answer".
          const chosen = answers?.[id] ?? []
          // Options that were chosen and carry a scope, so that a wider leave still shows which
          // path it covers. Words that match no option's label add nothing here.
          const opened = options.filter(({ label, scope }) => scope && chosen.includes(label))
          return (
            <div>
              <Icon name={permission ? "shield" : "question"} size={14} />
              <p>
                {(!permission && header) || question.split("\n", 1)[0]}{" "}
                <b>{answers ? chosen.join(", ") || "No answer" : "Skipped"}</b>
                <For each={opened}>
                  {({ scope }) => (
                    <small>
                      Covers <WrappedPath path={scope!} />
                    </small>
                  )}
                </For>
              </p>
            </div>
          )
        }}
      </For>
    </div>
  )
}
