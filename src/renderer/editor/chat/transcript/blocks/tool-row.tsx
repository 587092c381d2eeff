/*
 * Shows the agent's tool calls as lines that open, either one by one or several gathered under a
 * summary. The wording helpers turn a call into a verb, a subject and an icon, and Disclosure
 * holds the row and its open state. Behind the line stand the input, the output and the pictures;
 * the input is drawn as a patch, a command, a file's content or JSON, whichever fits first. The
 * picture address made here also serves other cards.
 */
import { createMemo, For, type JSX, Show } from "solid-js"
import type { ToolImage, ToolItem } from "../../../../../shared/chat/transcript"
import { isRecord } from "../../../../../shared/is-record"
import { mediaUrl } from "../../../../host/media-url"
import { IconButton } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { useChatView } from "../../view/chat-view"
import { Spinner } from "../../view/spinner"
import { describeTool, summarizeCalls } from "../../wording/tool-words"
import { KIND_ICON, subjectOf, textIn } from "../../wording/words"
import { Disclosure } from "./disclosure"
import { Patch, TextBlock } from "./text-blocks"
import styles from "./tool-row.module.css"

/** One thing that the agent did, in people's words, with all that went in and came out behind it. */
export function ToolRow(props: { item: ToolItem }) {
  const view = useChatView()
  // Kept as a memo because the icon, the label and both tools read it.
  const words = createMemo(() => describeTool(props.item, view.dir()))
  // Pictures show in the footer while the row is closed and in the body once it is open, so they
  // never appear twice. Having some also makes the row openable.
  const images = () => props.item.images ?? []
  // Only a missing or null input counts as none; false, 0 or an empty string is still shown.
  const hasInput = () => props.item.input !== undefined && props.item.input !== null
  // Gives a path only if the view can open files and takes this one for a file. The button's use
  // of openFile with "!" rests on that check.
  const file = () => {
    const { file } = words()
    return view.openFile && file && view.isFile(file) ? file : undefined
  }
  // An empty output doesn't count, so a call with nothing behind it stays a plain line.
  const canOpen = () => hasInput() || Boolean(props.item.output) || images().length > 0
  return (
    <Disclosure
      id={props.item.id}
      status={props.item.status === "done" ? undefined : props.item.status}
      icon={statusIcon(props.item, () => KIND_ICON[words().kind])}
      canOpen={canOpen()}
      label={
        <>
          {words().verb} <Show when={subjectOf(words(), view.nameOf)}>{(subject) => <b>{subject()}</b>}</Show>
        </>
      }
      tools={
        <>
          <Show when={file()}>
            {(path) => (
              <IconButton
                icon="goToFile"
                iconSize={14}
                label={`Open ${path()}`}
                onClick={() => view.openFile!(path())}
              />
            )}
          </Show>
          <Show when={view.reveal && words().element}>
            {(element) => (
              <IconButton
                icon="target"
                iconSize={14}
                label={`Show ${view.nameOf(element())} in the editor`}
                onClick={() => view.reveal!(element())}
              />
            )}
          </Show>
        </>
      }
      footer={
        <Show when={!view.isOpen(props.item.id) && images().length > 0}>
          <Images images={images()} />
        </Show>
      }
    >
      <Show when={hasInput()}>
        <InputView item={props.item} />
      </Show>
      <Show when={props.item.output}>{(output) => <TextBlock text={output()} />}</Show>
      <Show when={images().length > 0}>
        <Images images={images()} />
      </Show>
    </Disclosure>
  )
}

/**
 * Takes the icon as a function, so it is looked up only for a call that is neither running nor
 * failed.
 */
function statusIcon({ status }: ToolItem, icon: () => (typeof KIND_ICON)[keyof typeof KIND_ICON]): JSX.Element {
  if (status === "running") return <Spinner label="Running" />
  return <Icon name={status === "failed" ? "error" : icon()} size={14} />
}

/** Several quiet calls in one line. */
export function CallsRow(props: { id: string; calls: readonly ToolItem[] }) {
  const view = useChatView()
  // One failed call is enough to turn the check into a warning, so that a closed row doesn't hide
  // it.
  const hasFailed = () => props.calls.some(({ status }) => status === "failed")
  return (
    <Disclosure
      id={props.id}
      icon={<Icon name={hasFailed() ? "warning" : "check"} size={14} />}
      label={summarizeCalls(props.calls, view.dir())}
      canOpen
    >
      <For each={props.calls}>{(item) => <ToolRow item={item} />}</For>
    </Disclosure>
  )
}

/** What a tool was given: an edit as its lines, a command as one types it. */
function InputView(props: { item: ToolItem }) {
  const { name, work, input } = props.item
  // A call may hold a list of edits or be a single edit itself; both become a list here, so that
  // the lines below treat them alike.
  const edits = isRecord(input) && Array.isArray(input.edits) ? input.edits : [input]
  // Input that is no edit gives an empty string and drops out, which lets the later cases have
  // their turn.
  const patches = edits.map(editLines).filter(Boolean)
  if (patches.length > 0) return <For each={patches}>{(patch) => <Patch text={patch} />}</For>
  const command = typeof input === "string" ? input : textIn(input, "command")
  if (command) return <TextBlock text={command} isCommand />
  // Checked after the patches, so an edit tool whose input has only the new content shows that as
  // text instead of JSON.
  if ((name === "Write" || work === "edit") && isRecord(input) && typeof input.content === "string")
    return <TextBlock text={input.content} />
  return <TextBlock text={written(input)} />
}

/**
 * Builds the lines that Patch colours by their first character. With old_string "a\nb" and
 * new_string "c" it gives "- a", "- b" and "+ c". Either spelling of the names is read, the
 * camel-case one first. Object() turns null or undefined into an empty object, which can be taken
 * apart without throwing.
 */
function editLines(edit: unknown): string {
  const {
    old_string,
    new_string,
    oldString = old_string,
    newString = new_string,
  } = Object(edit) as Record<string, unknown>
  // Missing or empty text gives no lines, so a pure insertion has no lone "-" above it.
  const lines = (text: unknown, mark: string) =>
    typeof text === "string" && text ? text.split("\n").map((line) => `${mark} ${line}`) : []
  return [...lines(oldString, "-"), ...lines(newString, "+")].join("\n")
}

/**
 * JSON.stringify gives undefined for some values, such as undefined itself, and throws on a
 * circular object or a BigInt; both fall back to String.
 */
function written(input: unknown): string {
  try {
    return JSON.stringify(input, null, 2) ?? String(input)
  } catch {
    return String(input)
  }
}

/** Where the page finds a picture of a call. */
export const pictureUrl = ({ path, mediaType, data }: ToolImage) =>
  path ? mediaUrl(path) : `data:${mediaType};base64,${data}`

function Images(props: { images: readonly ToolImage[] }) {
  return (
    <div class={styles.images}>
      <For each={props.images}>
        {(image, i) => <img src={pictureUrl(image)} alt={`Result ${i() + 1} of the call`} loading="lazy" />}
      </For>
    </div>
  )
}
