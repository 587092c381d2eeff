/*
 * Shows one file by the kind of its content: text in its own view, a picture, video or sound with
 * its size below, or a note that says why there is nothing to see. The file object holds the text
 * and the dirty, stale and read-only states; this component only draws them and hands back what
 * the person asks for. A save starts from the button or the keys. If it is refused, the file turns
 * stale and a notice offers to overwrite, revert or close.
 */
import { createEffect, createSignal, Match, onCleanup, onMount, Show, Switch } from "solid-js"
import { formatKeys } from "../../../commands/keys/labels"
import { Button } from "../../../ui/buttons/button"
import { Empty } from "../../../ui/notices/empty"
import { SaveConflict } from "../../../ui/notices/save-conflict"
import { formatBytes } from "../file-kinds"
import styles from "./code-editor.module.css"
import type { CodeFile, Opened } from "./code-file"
import { mistakesIn } from "./mistakes"

/**
 * A file of the project in the place of Program: its text to edit, its picture or sound, or why it doesn't show. `error` is
 * what the last build said.
 */
export function CodeEditor(props: { file: CodeFile; error: string | null }) {
  // Read once, so another file needs a new component; whoever renders this has to key it by file.
  const { file } = props
  // Showing starts to follow the file on disk and gives back the function that stops it, which
  // then runs when the component goes.
  onMount(() => onCleanup(file.show()))
  const text = () => only(file.opened(), "text")

  // Runs again when the text arrives and after each change of the error, so mistakes from a build
  // that ended before the file was read are marked too.
  createEffect(() => text()?.view.mark(mistakesIn(file.path, props.error)))

  function press(event: KeyboardEvent): void {
    // Caps Lock gives "S", hence the lower case. With Shift or Alt it is another shortcut and
    // passes through.
    if (event.key.toLowerCase() !== "s" || !(event.ctrlKey || event.metaKey) || event.shiftKey || event.altKey) return
    // Keeps the browser's own save command from running, even for a read-only file, where the save
    // does nothing.
    event.preventDefault()
    void file.save()
  }

  return (
    <section class={styles.editor} aria-label={file.label} on:keydown={press} on:mousedown={keepCursor}>
      <header>
        <span>
          {file.label}
          {file.isDirty() && " •"}
        </span>
        <Show when={file.isReadOnly()}>
          <small data-tip="Copy the skill in the Skills panel to change your copy">Read-only</small>
        </Show>
        <Show when={text() && !file.isReadOnly()}>
          <Button disabled={!file.isDirty()} onClick={() => file.save()}>
            Save ({formatKeys(["s", "mod"])})
          </Button>
        </Show>
      </header>
      <Switch>
        <Match when={text()}>{(text) => <Text {...text()} />}</Match>
        <Match when={only(file.opened(), "note")}>{(note) => <Empty>{note().text}</Empty>}</Match>
        <Match when={file.opened()} keyed>
          {(media) => media.kind !== "text" && media.kind !== "note" && <Media path={file.path} {...media} />}
        </Match>
      </Switch>
      <Show when={file.isStale()}>
        <SaveConflict
          file={file.path}
          onOverwrite={() => file.save(true)}
          onRevert={file.revert}
          onClose={file.dismiss}
        />
      </Show>
    </section>
  )
}

/** Whoever saves goes on typing where the cursor is. */
function keepCursor(event: MouseEvent): void {
  // Handlers further out don't see the press. Cancelling it on a button keeps the focus in the
  // text, and the click still happens.
  event.stopPropagation()
  if (event.target instanceof Element && event.target.closest("button")) event.preventDefault()
}

/**
 * Gives the content typed by its kind, or undefined while nothing is read or the kind is another
 * one.
 */
function only<Kind extends Opened["kind"]>(opened: Opened | undefined, kind: Kind) {
  return opened?.kind === kind ? (opened as Extract<Opened, { kind: Kind }>) : undefined
}

function Text({ view }: Extract<Opened, { kind: "text" }>) {
  // The view and its element belong to the file and outlive this component, so it is told each
  // time that it is on the page again.
  onMount(() => view.show())
  return <div class={styles.text}>{view.dom}</div>
}

function Media(props: { path: string } & Extract<Opened, { size: number }>) {
  // Empty until the browser knows the dimensions, and it stays so for sound. The footer then drops
  // it with its separator, leaving "20 MB" instead of "1920 × 1080  ·  20 MB".
  const [dims, setDims] = createSignal("")
  return (
    <>
      <div class={styles.media} data-kind={props.kind}>
        <Switch>
          <Match when={props.kind === "image"}>
            <img
              src={props.url}
              alt={props.path}
              onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
                setDims(`${naturalWidth} × ${naturalHeight}`)
              }}
            />
          </Match>
          <Match when={props.kind === "video"}>
            {/* biome-ignore lint/a11y/useMediaCaption: it is the project's own footage. */}
            <video
              src={props.url}
              controls
              preload="metadata"
              onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) => {
                setDims(`${videoWidth} × ${videoHeight}`)
              }}
            />
          </Match>
          <Match when={props.kind === "audio"}>
            {/* biome-ignore lint/a11y/useMediaCaption: it is the project's own sound. */}
            <audio src={props.url} controls preload="metadata" />
          </Match>
        </Switch>
      </div>
      <footer>{[dims(), formatBytes(props.size)].filter(Boolean).join("  ·  ")}</footer>
    </>
  )
}
