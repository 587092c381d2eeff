/*
 * Asks the person what the agent is waiting for and sends back the answer. A permission, or a
 * single question with one choice, is answered by one press on a button; other questions gather
 * picks and typed words until each has an answer and "Answer" is pressed. Every answer and the
 * skip go through send, which locks the card and unlocks it only if the answer didn't get through.
 * The card also minds the keyboard focus, handing it on when it goes away.
 */
import { createSignal, For, onCleanup, onMount, Show } from "solid-js"
import type { ChatRequest, Question, QuestionOption, RequestResponse } from "../../../../../shared/chat/transcript"
import { Button } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { Said } from "../../../ui/notices/said"
import { WrappedPath } from "../../view/wrapped-path"
import styles from "./ask-card.module.css"

/**
 * Anchored at both ends, so "Allow" and "Allow once" match but "Allow always" doesn't: a wider
 * leave is not drawn as the primary choice.
 */
const ALLOW = /^allow( once)?$/i
/**
 * Matches anywhere in the label, so "Deny and stop" counts too.
 */
const DENY = /deny|reject/i
/** So many options have a key. */
const KEYS = 9

interface AskCardProps {
  request: ChatRequest
  agent: string
  /** False when the answer didn't get through. */
  answer: (response: RequestResponse) => Promise<boolean>
  /**
   * Stays available while an answer is on its way, as the only button that the lock leaves alone.
   */
  stop: () => void
  /** The keys go on where people write. */
  leave: () => void
}

/** The agent waits for the person: for an answer, or for leave to do something. */
export function AskCard(props: AskCardProps) {
  // Read once and not tracked: the card stays with the request that it was made for.
  const { request } = props
  const { questions } = request
  const isPermission = request.type === "permission"
  // Undefined when there are no questions. The "!" on it below holds because isInstant is checked
  // first, and that needs exactly one question.
  const [first] = questions
  /** One press answers. */
  const isInstant = questions.length === 1 && !first!.multiSelect
  const [isSent, setSent] = createSignal(false)
  // Chosen labels by question id; a question not touched yet has no entry.
  const [picked, setPicked] = createSignal<Readonly<Record<string, readonly string[]>>>({})
  // Raw text of each "own answer" field by question id, trimmed only when it is read for sending.
  const [typed, setTyped] = createSignal<Readonly<Record<string, string>>>({})
  let card!: HTMLFieldSetElement
  // Remembers that the card had the focus when an answer was sent, since by cleanup the locked
  // controls may have lost it.
  let hasKeys = false

  onMount(() => card.scrollIntoView({ block: "nearest" }))
  // Moves the focus on only if the card held it at sending or still does; someone who is busy
  // elsewhere keeps their place.
  onCleanup(() => {
    if (hasKeys || card.contains(document.activeElement)) props.leave()
  })

  /** Locked until the request is gone, so that a second press answers nothing else. */
  async function send(response: RequestResponse): Promise<void> {
    if (isSent()) return
    // A locked control loses the keys.
    hasKeys = card.contains(document.activeElement)
    // Must come after the focus was noted, because this disables the very control that was
    // pressed.
    setSent(true)
    // On success the card stays locked and hasKeys stays set, for the cleanup to use.
    if (await props.answer(response)) return
    // The card is open for another try, so the earlier note about the focus no longer holds.
    hasKeys = false
    setSent(false)
  }

  // Puts the picks and the typed words of each question in one list: picks ["A"] and the words " b
  // " give ["A", "b"]. Blank words add nothing, so that isComplete doesn't take spaces for an
  // answer.
  const collected = () =>
    Object.fromEntries(
      questions.map(({ id }) => {
        const words = typed()[id]?.trim()
        return [id, [...(picked()[id] ?? []), ...(words ? [words] : [])]]
      }),
    )
  const isComplete = () => Object.values(collected()).every((answers) => answers.length > 0)

  // Sends the label at once where one press answers; otherwise it only changes the picks.
  function choose({ id, multiSelect }: Question, { label }: QuestionOption): void {
    if (isInstant || isPermission) {
      void send({ answers: { [id]: [label] } })
      return
    }
    // With several choices a press toggles: from ["A", "B"], "A" leaves ["B"] and "C" gives ["A",
    // "B", "C"]. With one choice the new label replaces the old.
    setPicked((before) => {
      const now = before[id] ?? []
      const others = now.filter((other) => other !== label)
      return { ...before, [id]: multiSelect ? (now.includes(label) ? others : [...now, label]) : [label] }
    })
  }

  // Enter in a text field. It sends right away for an instant question, but in a longer form it
  // does nothing until every question has an answer.
  function submitWords({ id }: Question): void {
    const words = typed()[id]?.trim()
    if (!words) return
    if (isInstant) void send({ answers: { [id]: [words] } })
    else if (isComplete()) void send({ answers: collected() })
  }

  // Lets the digits 1 to 9 press the options of an instant card. Combinations with Meta, Ctrl or
  // Alt are left to others, as is everything once the card is locked.
  function press(event: KeyboardEvent): void {
    const isTyping = event.target instanceof HTMLInputElement && event.target.type === "text"
    if (isTyping || isSent() || !isInstant || event.metaKey || event.ctrlKey || event.altKey) return
    // "3" picks the option at index 2. A digit past the last option finds nothing, and the key
    // goes on its way untouched.
    const option = /^[1-9]$/.test(event.key) ? first!.options[Number(event.key) - 1] : undefined
    if (!option) return
    event.preventDefault()
    event.stopPropagation()
    choose(first!, option)
  }

  return (
    <fieldset
      ref={card}
      // A click anywhere on it brings the keys here.
      tabIndex={-1}
      class={styles.card}
      aria-label={isPermission ? `${props.agent} asks for permission` : `${props.agent} asks a question`}
      data-sent={isSent() ? "" : undefined}
      on:keydown={press}
    >
      <For each={questions}>
        {(question) => (
          <>
            <h3>
              <Icon name={isPermission ? "shield" : "question"} size={15} />
              {isPermission ? question.question.split("\n", 1)[0] : question.header || "Question"}
            </h3>
            {isPermission ? (
              <Detail question={question} />
            ) : (
              <p>
                <Said text={question.question} />
              </p>
            )}
            {isPermission || isInstant ? (
              <Buttons
                options={question.options}
                isPermission={isPermission}
                isLocked={isSent()}
                choose={(option) => choose(question, option)}
              />
            ) : (
              <Choices
                question={question}
                group={`${request.id}-${question.id}`}
                picked={picked()[question.id] ?? []}
                isLocked={isSent()}
                choose={(option) => choose(question, option)}
              />
            )}
            <Show when={question.allowOther}>
              <input
                type="text"
                aria-label="Your own answer"
                placeholder="Or type your own answer"
                disabled={isSent()}
                value={typed()[question.id] ?? ""}
                onInput={({ currentTarget }) => setTyped({ ...typed(), [question.id]: currentTarget.value })}
                on:keydown={(event) => {
                  // Keeps what is typed from the card's own key handler and from listeners further
                  // up. An Enter that confirms a word in an input method is no submission, hence
                  // the check for composing.
                  event.stopPropagation()
                  if (event.key === "Enter" && !event.isComposing) submitWords(question)
                }}
              />
            </Show>
          </>
        )}
      </For>
      <footer>
        <Show when={!isPermission}>
          <Show when={!isInstant}>
            <Button kind="primary" disabled={isSent() || !isComplete()} onClick={() => send({ answers: collected() })}>
              Answer
            </Button>
          </Show>
          <Button disabled={isSent()} tip="Let the agent use its own judgement" onClick={() => send("skip")}>
            Skip
          </Button>
        </Show>
        <button type="button" onClick={props.stop}>
          Stop the agent
        </button>
      </footer>
    </fieldset>
  )
}

/** What exactly waits for leave, and what a wider leave opens. */
function Detail(props: { question: Question }) {
  const { question, paths = [], options } = props.question
  // The first line already stands in the heading, so only the rest is shown here: "Run this?\nls
  // -a" leaves "ls -a". A question of one line has no detail.
  const detail = question.includes("\n") ? question.slice(question.indexOf("\n")).trim() : ""
  return (
    <>
      <Show when={detail}>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it. */}
        <pre tabIndex={0}>{detail}</pre>
      </Show>
      <Show when={paths.length > 0}>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it. */}
        <ul class={styles.paths} tabIndex={0}>
          <For each={paths}>
            {({ path, isChanged }) => (
              <li>
                <small>{isChanged ? "changes" : "reads"}</small>
                <span>
                  <WrappedPath path={path} />
                </span>
              </li>
            )}
          </For>
        </ul>
      </Show>
      <For each={options.filter(({ scope }) => scope)}>
        {({ label, scope }) => (
          <p>
            {label} covers <WrappedPath path={scope!} /> and everything in it.
          </p>
        )}
      </For>
    </>
  )
}

interface OptionsProps {
  isLocked: boolean
  choose: (option: QuestionOption) => void
}

/**
 * Numbers the first nine buttons to match the digit keys. A permission colours its buttons by
 * label and puts the description in a tip; a question shows it under the label.
 */
function Buttons(props: OptionsProps & { options: readonly QuestionOption[]; isPermission: boolean }) {
  // A label that fits neither pattern stays plain.
  const kindOf = (label: string) => (ALLOW.test(label) ? "primary" : DENY.test(label) ? "danger" : "plain")
  return (
    <div class={props.isPermission ? styles.row : styles.options}>
      <For each={props.options}>
        {(option, i) => (
          <Button
            kind={props.isPermission ? kindOf(option.label) : "plain"}
            tip={props.isPermission ? option.description : undefined}
            disabled={props.isLocked}
            onClick={() => props.choose(option)}
          >
            <Show when={i() < KEYS}>
              <kbd>{i() + 1}</kbd>
            </Show>
            <span>
              {option.label}
              <Show when={!props.isPermission && option.description}>
                <small>{option.description}</small>
              </Show>
            </span>
          </Button>
        )}
      </For>
    </div>
  )
}

/**
 * Holds no picks of its own: what is checked comes from the card, and a change goes back through
 * choose. The group name joins the request and question ids, so radio buttons of different
 * questions don't switch each other off.
 */
function Choices(props: OptionsProps & { question: Question; group: string; picked: readonly string[] }) {
  const { options, multiSelect, header } = props.question
  return (
    <fieldset class={styles.choices} aria-label={header || "Question"}>
      <For each={options}>
        {(option) => (
          <label data-picked={props.picked.includes(option.label) ? "" : undefined}>
            <input
              type={multiSelect ? "checkbox" : "radio"}
              name={props.group}
              checked={props.picked.includes(option.label)}
              disabled={props.isLocked}
              onChange={() => props.choose(option)}
            />
            <span>
              {option.label}
              <Show when={option.description}>
                <small>{option.description}</small>
              </Show>
            </span>
          </label>
        )}
      </For>
    </fieldset>
  )
}
