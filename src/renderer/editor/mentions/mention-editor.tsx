/*
 * Draws a textarea over a layer that repeats its text in pieces, and joins it to a list of
 * suggestions and a check of mentions. The text belongs to the owner: each input goes out through
 * `onInput` and comes back as `value`, from which the pieces are made. A change of text or
 * workspace also starts a delayed lookup, whose answer marks the broken pieces and fills the line
 * below. The marker among the pieces gives the list its position.
 */
import { createEffect, createMemo, createSignal, createUniqueId, For, on, onCleanup, Show } from "solid-js"
import type { Answered } from "../../../main/ipc/channels"
import { findMentions } from "../../../shared/text/mentions"
import { bridge } from "../../host/bridge"
import { Icon } from "../ui/icon"
import styles from "./mention-editor.module.css"
import { comboProps, MentionList } from "./mention-list"
import { piecesOf } from "./pieces"
import { createSuggestions, isListKey } from "./suggestions"

/** The quiet after which mentions are looked up. */
const RESOLVE_MS = 400
/**
 * Serves only to keep the list off the field's right edge; the style passed to the list sets no
 * width.
 */
const LIST_WIDTH = 280
/**
 * Stands in when the computed line height isn't a number, as with "normal".
 */
const LINE_PX = 18

interface MentionEditorProps {
  /** Whose skills, files and folder count. */
  workspace: string
  value: string
  onInput: (text: string) => void
  label: string
  rows?: number
  class?: string
  spellcheck?: boolean
  /** Hears each key that the editor doesn't take. */
  onKeyDown?: (event: KeyboardEvent) => void
  ref?: (field: HTMLTextAreaElement) => void
}

/**
 * A plain text in which people name skills and files. A layer under the field repeats its characters and tints each
 * mention; one that agents won't find is named below.
 */
export function MentionEditor(props: MentionEditorProps) {
  // The last answer stays in use until the next one arrives or the text has no mentions left.
  const [resolved, setResolved] = createSignal<Answered<"workspace:resolve-mentions">>([])
  const [place, setPlace] = createSignal({ top: 0, left: 0 })
  const id = `mentions-${createUniqueId()}`
  let field!: HTMLTextAreaElement
  let backdrop!: HTMLDivElement
  let marker: HTMLElement | undefined
  // Workspace and field are handed over as functions because the field doesn't exist yet and the
  // workspace may change.
  const suggestions = createSuggestions({
    workspace: () => props.workspace,
    field: () => field,
    setText: (text) => props.onInput(text),
  })
  const { typed, options, look, press, enter, leave } = suggestions
  // Keyed by the mention as written, so one that occurs twice is named once below.
  const broken = createMemo(
    () => new Map(resolved().flatMap(({ raw, broken, note }) => (broken ? [[raw, note ?? "does not resolve"]] : []))),
  )
  const pieces = createMemo(() => piecesOf(props.value, (raw) => broken().has(raw), typed()?.start))

  createEffect(
    on([() => props.value, () => props.workspace], ([text, workspace]) => {
      if (findMentions(text).length === 0) {
        setResolved([])
        return
      }
      // Each new text or workspace runs the cleanup first, so only a pause of RESOLVE_MS leads to
      // a request.
      const waiting = setTimeout(async () => {
        // A failed request gives undefined and leaves the last answer standing.
        const found = await bridge.invoke("workspace:resolve-mentions", workspace, text).catch(() => undefined)
        // Clearing the timer doesn't stop a request already sent. An answer to an older text or
        // another workspace is dropped here.
        if (found && text === props.value && workspace === props.workspace) setResolved(found)
      }, RESOLVE_MS)
      onCleanup(() => clearTimeout(waiting))
    }),
  )

  // The list stands below the sign that it is about.
  createEffect(
    on([options, pieces], ([shown]) => {
      // Pieces are tracked too, since the marker moves with the text while the options may stay
      // the same.
      if (shown.length === 0 || !marker) return
      const line = Number.parseFloat(getComputedStyle(field).lineHeight) || LINE_PX
      // One line and 2 pixels below the marker, less what is scrolled away: 54 - 18 + 18 + 2 = 56.
      // The cap keeps the list near the field when the marker is scrolled out below.
      const top = Math.min(marker.offsetTop - field.scrollTop + line + 2, field.clientHeight - 4)
      // In a field 400 wide the list starts at 120 at most. In one narrower than the list the
      // limit is negative, and the outer max makes it 0.
      const left = Math.max(0, Math.min(marker.offsetLeft - field.scrollLeft, field.clientWidth - LIST_WIDTH))
      setPlace({ top, left })
    }),
  )

  // The layer doesn't scroll by itself; without this the tints would drift away from the
  // characters.
  function scroll(): void {
    backdrop.scrollTop = field.scrollTop
    backdrop.scrollLeft = field.scrollLeft
  }

  // On keydown the suggestions come first, and the owner hears the key only if `press` returns
  // something falsy. On keyup, list keys don't cause another look.
  return (
    <div class={`${styles.editor} ${props.class ?? ""}`}>
      <div class={styles.frame}>
        <div ref={backdrop} class={styles.backdrop} aria-hidden="true">
          <For each={pieces()}>
            {(piece) =>
              "marker" in piece ? (
                <i
                  ref={(element) => {
                    marker = element
                  }}
                />
              ) : (
                <span data-kind={piece.kind} data-broken={piece.isBroken ? "" : undefined}>
                  {piece.text}
                </span>
              )
            }
          </For>
          {"\n "}
        </div>
        <textarea
          ref={(element) => {
            field = element
            props.ref?.(element)
          }}
          aria-label={props.label}
          spellcheck={props.spellcheck ?? false}
          rows={props.rows}
          value={props.value}
          {...comboProps(id, suggestions)}
          onInput={({ currentTarget }) => {
            props.onInput(currentTarget.value)
            look()
          }}
          on:keydown={(event) => press(event) || props.onKeyDown?.(event)}
          onKeyUp={(event) => isListKey(event) || look()}
          onClick={look}
          onFocus={enter}
          onBlur={leave}
          onScroll={scroll}
        />
        <MentionList id={id} suggestions={suggestions} style={{ top: `${place().top}px`, left: `${place().left}px` }} />
      </div>
      <Show when={broken().size > 0}>
        <p role="status" class={styles.broken}>
          <Icon name="warning" size={13} />
          <span>
            {Array.from(broken(), ([raw, note]) => `${raw} (${note})`).join(", ")}. Agents are told these do not
            resolve.
          </span>
        </p>
      </Show>
    </div>
  )
}
