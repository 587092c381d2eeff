import { type JSX, type ParentProps, Show } from "solid-js"
import styles from "./facts.module.css"
import { PathText } from "./path-text"

/** What is known of something, one line for each fact. */
export function Facts(props: ParentProps<{ title?: string }>) {
  return (
    <section class={styles.facts} aria-label={props.title}>
      <Show when={props.title}>
        <h3 data-tip={props.title}>{props.title}</h3>
      </Show>
      <dl>{props.children}</dl>
    </section>
  )
}

/** Not there while nothing is known. */
export function Fact(props: { label: string; value: string | null | undefined }) {
  return (
    <Show when={props.value}>
      {(value) => (
        <FactLine label={props.label}>
          <span data-tip={value()}>{value()}</span>
        </FactLine>
      )}
    </Show>
  )
}

/** Takes as many lines as it needs. */
export function SentenceFact(props: { label: string; value: string | undefined }) {
  return (
    <Show when={props.value}>
      {(value) => (
        <FactLine label={props.label}>
          <p>{value()}</p>
        </FactLine>
      )}
    </Show>
  )
}

/** A path, whose last part stays in view. */
export function PathFact(props: { label: string; path: string | null | undefined }) {
  return (
    <Show when={props.path}>
      {(path) => (
        <FactLine label={props.label}>
          <PathText path={path()} />
        </FactLine>
      )}
    </Show>
  )
}

export const FactLine = (props: { label: string; children: JSX.Element }) => (
  <div class={styles.fact}>
    <dt>{props.label}:</dt>
    <dd>{props.children}</dd>
  </div>
)
