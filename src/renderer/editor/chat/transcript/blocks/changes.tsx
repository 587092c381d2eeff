/*
 * Shows the files that one turn changed, with line counts, and offers the actions that fit the
 * item's state. `Changes` reads that state from its item and passes each action to the session; it
 * holds no result itself, so the view follows when the item changes. Each row, a `ChangedFile`,
 * fetches its own diff when it is opened and forgets it when closed.
 */
import { createSignal, For, type JSX, Show } from "solid-js"
import type { ChangesItem, FileChange } from "../../../../../shared/chat/transcript"
import { counted } from "../../../../../shared/numbers"
import { Button, IconButton } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { useChatView } from "../../view/chat-view"
import { filled } from "../../view/filled"
import styles from "./changes.module.css"
import { Patch } from "./text-blocks"

/**
 * Keyed by the file's status, so a new status needs a letter here.
 */
const LETTERS = { added: "A", deleted: "D", modified: "M" } as const
/** What a turn changed in the project, to be looked at, kept, taken back and done again. */
export function Changes(props: { item: ChangesItem; isBusy: boolean }) {
  const { session } = useChatView()
  const [isWorking, setWorking] = createSignal(false)
  const [isUnfolded, setUnfolded] = createSignal(false)
  // The item is read through functions, not copied once, so that a change of the props reaches
  // everything built on them.
  const files = () => props.item.files
  // Adds up one side over all files: files with 5 and 3 lines added give 8.
  const sum = (side: "added" | "removed") => files().reduce((total, file) => total + file[side], 0)
  // Undone is checked first and so wins over accepted: changes that were kept and later undone are
  // titled as undone.
  const title = () => {
    if (props.item.undone) return `Undid changes to ${counted(files().length, "file")}`
    return props.item.accepted
      ? `Kept changes to ${counted(files().length, "file")}`
      : `${counted(files().length, "file")} changed`
  }
  // Only kept changes fold, and they start folded. Undone or undecided ones always show their
  // files, and have no button to fold them.
  const isFolded = () => props.item.accepted === true && !props.item.undone && !isUnfolded()
  const spoken = () => `${title()}, ${counted(sum("added"), "line")} added, ${sum("removed")} removed`
  // `isWorking` covers the time from a click until the session answers, `isBusy` a turn that is
  // still running; either one disables the buttons.
  const waits = () => isWorking() || props.isBusy
  const tip = (text: string) => (props.isBusy ? "Wait for the turn to finish" : text)

  async function act(action: "keep" | "undo" | "redo"): Promise<void> {
    // Set before the request, so a second click can't start another action on the same files.
    setWorking(true)
    await session.changeFiles(props.item.id, action)
    setWorking(false)
  }

  // Undone changes offer only Redo, kept ones only Undo, undecided ones Undo and Keep. An item
  // without files has neither counts nor buttons. The counts are also left out once the changes
  // are undone, though the spoken label still has them.
  return (
    <section class={styles.changes} aria-label={spoken()} data-undone={props.item.undone ? "" : undefined}>
      <header>
        <Icon name={props.item.accepted && !props.item.undone ? "check" : "diff"} size={14} />
        <Show when={props.item.accepted && !props.item.undone} fallback={<h3>{title()}</h3>}>
          <button
            type="button"
            aria-expanded={isUnfolded()}
            data-tip={isUnfolded() ? "Hide the files" : "Show the files"}
            onClick={() => setUnfolded(!isUnfolded())}
          >
            {title()}
          </button>
        </Show>
        <Show when={!props.item.undone && files().length > 0}>
          <Counts added={sum("added")} removed={sum("removed")} />
        </Show>
        <Show when={files().length > 0}>
          <div>
            <Show
              when={!props.item.undone}
              fallback={
                <Button disabled={waits()} tip="Apply this turn's changes again" onClick={() => act("redo")}>
                  Redo
                </Button>
              }
            >
              <Button
                disabled={waits()}
                tip={tip("Put these files back as they were before this turn")}
                onClick={() => act("undo")}
              >
                Undo
              </Button>
              <Show when={!props.item.accepted}>
                <Button kind="primary" disabled={waits()} tip={tip("Keep these changes")} onClick={() => act("keep")}>
                  Keep
                </Button>
              </Show>
            </Show>
          </div>
        </Show>
      </header>
      <Show when={!isFolded()}>
        <ul>
          <For each={files()}>{(file) => <ChangedFile item={props.item} file={file} />}</For>
        </ul>
        <Show when={filled(props.item.mixed)}>{(mixed) => <p>{mixedNote(mixed())}</p>}</Show>
        <Show when={props.item.partial}>
          <p>The project has more files than a turn is compared over, so some changes may be missing here.</p>
        </Show>
      </Show>
    </section>
  )
}

/**
 * The verb follows the number of files: one path gives "it is", two are joined by a comma and give
 * "they are".
 */
function mixedNote(files: readonly string[]): string {
  const why = "also changed in the editor while the agent worked, so"
  return `${files.join(", ")} ${why} ${files.length === 1 ? "it is" : "they are"} not part of this turn's Undo.`
}

function Counts(props: { added: number; removed: number }): JSX.Element {
  return (
    <small class={styles.counts}>
      <ins>+{props.added}</ins> <del>-{props.removed}</del>
    </small>
  )
}

/** The patch of an open file: undefined while it is closed, null while it is read. */
type Shown = string | null | undefined

function ChangedFile(props: { item: ChangesItem; file: FileChange }) {
  const view = useChatView()
  // One signal holds both whether the row is open and what it shows, so the two can't disagree.
  const [patch, setPatch] = createSignal<Shown>(undefined)
  const isOpen = () => patch() !== undefined
  const path = () => props.file.path
  // A path is a button only if the view can open files, the change still stands, and the file is
  // there now. The click handler relies on this check when it calls `openFile` without testing it.
  const canOpen = () => view.openFile && !props.item.undone && props.file.status !== "deleted" && view.isFile(path())
  // Solid sets this through `ref` as the row is created, so it is there before any click reaches
  // `toggle`.
  let row!: HTMLLIElement

  async function toggle(): Promise<void> {
    if (isOpen()) {
      setPatch(undefined)
      return
    }
    // Null opens the row at once with the loading line, before the diff has been read.
    setPatch(null)
    // The view is told twice because the row grows twice: now for the loading line, and again for
    // the patch.
    view.onExpand(row)
    const text = await view.session.changeDiff(props.item.id, path())
    // The person may have closed the row during the read; setting the late text would open it
    // again.
    if (!isOpen()) return
    // A null answer becomes undefined and closes the row, since null here would read as still
    // loading. An empty text keeps it open and shows `TOO_BIG`.
    setPatch(text ?? undefined)
    view.onExpand(row)
  }

  return (
    <li ref={row}>
      <div>
        <abbr data-status={props.file.status} data-tip={props.file.status} aria-label={props.file.status}>
          {LETTERS[props.file.status]}
        </abbr>
        <Show when={canOpen()} fallback={<span>{path()}</span>}>
          <button type="button" data-tip={`Open ${path()}`} onClick={() => view.openFile!(path())}>
            {path()}
          </button>
        </Show>
        <Counts added={props.file.added} removed={props.file.removed} />
        <IconButton
          icon="diff"
          iconSize={14}
          pressed={isOpen()}
          label={`${isOpen() ? "Hide" : "Review"} the diff of ${path()}`}
          tip={isOpen() ? "Hide the diff" : "Review the diff"}
          onClick={toggle}
        />
      </div>
      <Show when={isOpen()}>
        <Show when={patch()} fallback={<p>{patch() === null ? "Loading the diff…" : TOO_BIG}</p>}>
          {(text) => <Patch text={text()} />}
        </Show>
      </Show>
    </li>
  )
}

const TOO_BIG = "This file is too big to show its diff here. Open it to read it."
