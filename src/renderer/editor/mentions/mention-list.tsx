/*
 * Draws the suggestions as a listbox and gives the field the ARIA attributes that tie it to that
 * list. Both halves read the same signals and build ids from the same `id`, so they must be given
 * the same pair. Focus stays in the field, and the option in question is pointed out by id alone.
 */
import { For, type JSX, Show } from "solid-js"
import type { MentionKind } from "../../../shared/text/mentions"
import { Icon, type IconName } from "../ui/icon"
import styles from "./mention-list.module.css"
import type { Suggestions } from "./suggestions"

/**
 * The Record type makes a new mention kind fail to compile until it has an icon.
 */
const KIND_ICON: Readonly<Record<MentionKind, IconName>> = { skill: "sparkle", asset: "file", file: "markdown" }

/** What can be meant, the likeliest first; it shows while there is something to show. */
export function MentionList(props: { id: string; suggestions: Suggestions; style?: JSX.CSSProperties }) {
  // Taking these out once keeps updates alive, because they are functions called later. A
  // different `suggestions` object passed afterwards would not be noticed.
  const { options, typed, chosen, choose, pick } = props.suggestions
  return (
    <Show when={options().length > 0}>
      <div
        id={props.id}
        role="listbox"
        tabIndex={-1}
        aria-label="Mentions"
        class={styles.list}
        style={props.style}
        // The field keeps the focus.
        on:mousedown={(event) => event.preventDefault()}
      >
        <For each={options()}>
          {(option, i) => (
            <div
              id={`${props.id}-${i()}`}
              role="option"
              tabIndex={-1}
              aria-selected={chosen() === i()}
              on:pointermove={() => choose(i())}
              on:pointerdown={() => pick(option)}
            >
              <Icon name={KIND_ICON[option.kind]} size={14} />
              <code>
                {typed()?.sign}
                {option.insert}
              </code>
              <Show when={option.detail}>
                <small>{option.detail}</small>
              </Show>
            </div>
          )}
        </For>
      </div>
    </Show>
  )
}

/** What a field with such a list says of itself. */
export function comboProps(id: string, { options, chosen }: Suggestions) {
  const isOpen = () => options().length > 0
  return {
    role: "combobox" as const,
    "aria-autocomplete": "list" as const,
    // Getters, so that a spread into JSX reads the signals anew; plain values would stay as they
    // were at the call.
    get "aria-expanded"() {
      return isOpen()
    },
    get "aria-controls"() {
      return isOpen() ? id : undefined
    },
    // Has to match the option ids in MentionList: index 2 under the id "m" is "m-2".
    get "aria-activedescendant"() {
      return isOpen() ? `${id}-${chosen()}` : undefined
    },
  }
}
