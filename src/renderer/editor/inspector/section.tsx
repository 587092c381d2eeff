import { type JSX, Show } from "solid-js"
import { Icon } from "../ui/icon"
import styles from "./section.module.css"

/** One part of Properties: a heading, small buttons at its end, and fields in two columns where there is room. */
export function Section(props: {
  title: string
  actions?: JSX.Element
  /** Given for what few people need: it folds away. */
  isOpen?: boolean
  onToggle?: (isOpen: boolean) => void
  /** Its labels need the room of a whole row. */
  hasLongLabels?: boolean
  children: JSX.Element
}) {
  const fields = () => (
    <div class={styles.fields} data-long={props.hasLongLabels ? "" : undefined}>
      {props.children}
    </div>
  )
  return (
    <Show
      when={props.isOpen !== undefined}
      fallback={
        <section class={styles.section} aria-label={props.title}>
          <header>
            <h3>{props.title}</h3>
            {props.actions}
          </header>
          {fields()}
        </section>
      }
    >
      <details
        class={styles.section}
        open={props.isOpen}
        onToggle={({ currentTarget }) => props.onToggle?.(currentTarget.open)}
      >
        <summary>
          <Icon name="chevronRight" size={12} />
          {props.title}
        </summary>
        <Show when={props.isOpen}>{fields()}</Show>
      </details>
    </Show>
  )
}

/** Takes the whole width among fields that take half of it. */
export const Wide = (props: { children: JSX.Element }) => <div class={styles.wide}>{props.children}</div>

export const Buttons = (props: { children: JSX.Element }) => <div class={styles.buttons}>{props.children}</div>

export const Note = (props: { children: JSX.Element }) => <p class={styles.note}>{props.children}</p>
