/*
 * Lists what goes along with the next message: chips for parts of the editor's view, and the
 * attached files. The two behave differently: a chip that is pressed stays in the row and is only
 * marked as left out, so it can be sent again, while a file that is removed leaves the draft. With
 * neither, nothing is drawn.
 */
import { For, Index, Show } from "solid-js"
import { IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import type { Draft } from "../session/draft"
import { Thumb } from "../view/thumb"
import type { ChipKey, ContextChip } from "../view/viewer-context"
import styles from "./chips.module.css"

interface ChipsProps {
  draft: Draft
  chips: readonly ContextChip[]
  /** The chips whose part of the view stays here. */
  left: ReadonlySet<ChipKey>
  onToggle: (key: ChipKey) => void
}

/** What goes with the message: parts of what the editor shows, and files. */
export function Chips(props: ChipsProps) {
  return (
    <Show when={props.chips.length > 0 || props.draft.attachments().length > 0}>
      <fieldset class={styles.chips} aria-label="Sent with your message">
        <Index each={props.chips}>
          {(chip) => {
            // A function, as the chip at this position can change while its button stays: Index
            // keeps buttons by position, so one that has the focus keeps it.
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
                onClick={() => props.onToggle(chip().key)}
              >
                <Icon name={chip().icon} size={13} />
                <span>{chip().label}</span>
              </button>
            )
          }}
        </Index>
        <For each={props.draft.attachments().map(({ path }) => path)}>
          {(path) => {
            // Rows are keyed by path, a plain string, so a row stays when the list around it
            // changes. The file is looked up once, when its row is made, and is found because the
            // path came from the same attachments.
            const file = props.draft.attachments().find((attachment) => attachment.path === path)!
            return (
              <div data-tip={path} ref={(chip) => queueMicrotask(() => chip.scrollIntoView({ block: "nearest" }))}>
                <Thumb file={file} />
                <span>{file.name}</span>
                <IconButton
                  icon="close"
                  iconSize={12}
                  label={`Remove ${file.name}`}
                  tip="Remove"
                  onClick={() => props.draft.remove(path)}
                />
              </div>
            )
          }}
        </For>
      </fieldset>
    </Show>
  )
}
