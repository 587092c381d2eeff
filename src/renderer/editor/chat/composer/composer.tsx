import { createSignal, createUniqueId, For, Index, onCleanup, Show } from "solid-js"
import { IS_MAC } from "../../commands/keys/labels"
import { comboProps, MentionList } from "../../mentions/mention-list"
import { createSuggestions, isListKey } from "../../mentions/suggestions"
import { IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { Select } from "../../ui/menu/select"
import type { ChatSession } from "../session/chat-session"
import type { Draft } from "../session/draft"
import type { Queued } from "../session/queues"
import { filled } from "../view/filled"
import { Thumb } from "../view/thumb"
import type { ChipKey, ContextChip } from "../view/viewer-context"
import { AgentMenu, AgentNote } from "./agent-menu"
import { attachFiles, pickFiles } from "./attach"
import styles from "./composer.module.css"
import { QueueTray } from "./queue-tray"
import { createRecall } from "./recall"

const MODIFIER = IS_MAC ? "⌘" : "Ctrl+"
/** A second Escape within it stops the agent. */
const ARMED_MS = 3000

export const researchIdle = (agent: string) => `Ask ${agent} to research, or about your channel`

interface ComposerProps {
  session: ChatSession
  draft: Draft
  chips: readonly ContextChip[]
  /** The chips whose part of the view stays here. */
  left: ReadonlySet<ChipKey>
  onToggleChip: (key: ChipKey) => void
  /** What the person sent, oldest first. */
  history: () => readonly string[]
  /** Whose skills and files can be mentioned. */
  workspace: string | undefined
  /** The chat's own, whose skills can be mentioned as well. */
  project: string | undefined
  onSent: () => void
  /** Files are dragged over the panel. */
  isDragging: boolean
  /** What an empty field says while the agent rests. */
  idle?: (agent: string) => string
  ref: (field: HTMLTextAreaElement) => void
}

/** Where the person writes to the agent. */
export function Composer(props: ComposerProps) {
  const { session, draft } = props
  const { label, running, reviewing, pending, current, queue, canSteer } = session
  const [isArmed, setArmed] = createSignal(false)
  const recall = createRecall(draft, () => props.history())
  const listId = `mentions-${createUniqueId()}`
  let field!: HTMLTextAreaElement
  let disarming: ReturnType<typeof setTimeout> | undefined
  onCleanup(() => clearTimeout(disarming))
  const suggestions = createSuggestions({
    workspace: () => props.workspace,
    project: () => props.project,
    field: () => field,
    setText: draft.setText,
  })

  const isEmpty = () => !draft.text().trim() && draft.attachments().length === 0
  const placeholder = () => {
    if (running()) {
      if (reviewing()) return "Queue a message for after the review"
      return canSteer() || (current()?.mode === "two-way" && pending())
        ? `Queue a message, or ${MODIFIER}Enter to send it now`
        : "Queue a message for when this turn ends"
    }
    if (props.idle) return props.idle(label())
    return session.meta()?.purpose === "research" ? researchIdle(label()) : `Ask ${label()} to edit this project`
  }

  async function submit(steer = false): Promise<void> {
    if (isEmpty()) return
    const text = draft.text()
    const attachments = draft.attachments().map(({ path }) => path)
    draft.clear()
    draft.setText(recall.end())
    const sending = session.send({ text: text.trim(), attachments }, steer)
    field.focus()
    if (await sending) props.onSent()
    else draft.putBack({ text, attachments })
  }

  function armOrStop(): void {
    clearTimeout(disarming)
    if (isArmed()) {
      setArmed(false)
      void session.stop()
      return
    }
    setArmed(true)
    disarming = setTimeout(() => setArmed(false), ARMED_MS)
  }

  function edit(message: Queued): void {
    session.unqueue(message.id)
    draft.putBack(message)
    field.focus()
  }

  function step(by: 1 | -1): boolean {
    if (!recall.step(by)) return false
    const caret = by > 0 ? 0 : draft.text().length
    queueMicrotask(() => field.setSelectionRange(caret, caret))
    return true
  }

  /** True when the key is answered. */
  function answer({ key, shiftKey, metaKey, ctrlKey }: KeyboardEvent): boolean {
    const caret = field.selectionStart === field.selectionEnd ? field.selectionEnd : undefined
    if (key === "Enter" && !shiftKey) {
      void submit(metaKey || ctrlKey)
      return true
    }
    if (key === "Escape" && running()) {
      armOrStop()
      return true
    }
    if (key === "ArrowUp") {
      const last = queue().at(-1)
      if (last && !draft.text() && draft.attachments().length === 0) {
        edit(last)
        return true
      }
      return !shiftKey && caret === 0 && step(1)
    }
    return key === "ArrowDown" && !shiftKey && recall.isRecalling() && caret === draft.text().length && step(-1)
  }

  function press(event: KeyboardEvent): void {
    if (event.isComposing || suggestions.press(event) || !answer(event)) return
    event.preventDefault()
    event.stopPropagation()
  }

  function paste(event: ClipboardEvent): void {
    const files = [...(event.clipboardData?.files ?? [])]
    if (files.length === 0) return
    event.preventDefault()
    void attachFiles(draft, files)
  }

  async function pick(): Promise<void> {
    await pickFiles(draft)
    field.focus()
  }

  /** Beside the field and its buttons, too, a press means to write. */
  function pressBeside(event: MouseEvent): void {
    if ((event.target as Element).closest("button, textarea")) return
    event.preventDefault()
    field.focus()
  }

  return (
    <div class={styles.composer}>
      <Show when={isArmed() && running()}>
        <p class={styles.stopHint} role="status">
          Press Esc again to stop {reviewing() ? "the review" : label()}
        </p>
      </Show>
      <Show when={queue().length > 0}>
        <QueueTray session={session} edit={edit} />
      </Show>
      <div class={styles.box} data-dragging={props.isDragging ? "" : undefined} on:mousedown={pressBeside}>
        <Show when={props.chips.length > 0 || draft.attachments().length > 0}>
          <fieldset class={styles.chips} aria-label="Sent with your message">
            <Index each={props.chips}>
              {(chip) => {
                const isLeft = () => props.left.has(chip().key)
                return (
                  <button
                    type="button"
                    aria-pressed={!isLeft()}
                    data-tip={
                      isLeft()
                        ? `Left out. Select to send ${chip().label} again.`
                        : `${chip().title}. Select to leave it out.`
                    }
                    onClick={() => props.onToggleChip(chip().key)}
                  >
                    <Icon name={chip().icon} size={13} />
                    <span>{chip().label}</span>
                  </button>
                )
              }}
            </Index>
            <For each={draft.attachments().map(({ path }) => path)}>
              {(path) => {
                const file = draft.attachments().find((attachment) => attachment.path === path)!
                return (
                  <div data-tip={path} ref={(chip) => queueMicrotask(() => chip.scrollIntoView({ block: "nearest" }))}>
                    <Thumb file={file} />
                    <span>{file.name}</span>
                    <IconButton
                      icon="close"
                      iconSize={12}
                      label={`Remove ${file.name}`}
                      tip="Remove"
                      onClick={() => draft.remove(path)}
                    />
                  </div>
                )
              }}
            </For>
          </fieldset>
        </Show>
        <MentionList id={listId} suggestions={suggestions} style={{ bottom: "calc(100% + 4px)", left: "0" }} />
        <textarea
          data-start=""
          ref={(element) => {
            field = element
            props.ref(element)
          }}
          rows={1}
          aria-label={`Message to ${label()}`}
          placeholder={placeholder()}
          value={draft.text()}
          {...comboProps(listId, suggestions)}
          onInput={({ currentTarget }) => {
            recall.keep()
            draft.setText(currentTarget.value)
            suggestions.look()
          }}
          on:keydown={press}
          onKeyUp={(event) => isListKey(event) || suggestions.look()}
          onClick={suggestions.look}
          onFocus={suggestions.enter}
          onBlur={suggestions.leave}
          onPaste={paste}
        />
        <div class={styles.tools}>
          <IconButton icon="attach" label="Attach files" onClick={pick} />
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
                  disabled={isEmpty()}
                  onClick={() => submit()}
                />
              }
            >
              <Show when={!isEmpty() && canSteer()}>
                <IconButton
                  icon="send"
                  label="Send now"
                  tip={`Send now, into the running turn (${MODIFIER}Enter)`}
                  onClick={() => submit(true)}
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
        <Show when={props.isDragging}>
          <p class={styles.drop}>Drop files to attach them</p>
        </Show>
      </div>
      <AgentNote session={session} />
    </div>
  )
}
