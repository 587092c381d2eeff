import { type JSX, Show } from "solid-js"
import styles from "./setting.module.css"

/** A control under its name. */
export function Setting(props: {
  label: string
  /** How much of what it may hold is there. */
  count?: { now: number; most: number }
  /** One line on what the choice means. */
  note?: string
  warning?: JSX.Element
  /** Why it was refused. */
  problem?: string
  children: JSX.Element
}) {
  return (
    <div class={styles.setting}>
      <span>
        {props.label}
        <Show when={props.count}>
          {(count) => (
            <output data-over={count().now > count().most ? "" : undefined}>
              {count().now}/{count().most}
            </output>
          )}
        </Show>
      </span>
      <div>{props.children}</div>
      <Show when={props.note}>{(note) => <small>{note()}</small>}</Show>
      <Show when={props.problem}>
        {(problem) => (
          <small role="alert" data-problem="">
            {problem()}
          </small>
        )}
      </Show>
      <Show when={props.warning}>{(warning) => <small data-warning="">{warning()}</small>}</Show>
    </div>
  )
}

/** Settings side by side. */
export const Pair = (props: { children: JSX.Element }) => <div class={styles.pair}>{props.children}</div>

/** Settings that are switched on and off as one. */
export function SettingGroup(props: { title: string; action?: JSX.Element; children?: JSX.Element }) {
  return (
    <section class={styles.group} aria-label={props.title}>
      <header>
        <h3>{props.title}</h3>
        {props.action}
      </header>
      {props.children}
    </section>
  )
}

/** What the settings above it mean. */
export const Hint = (props: { children: JSX.Element }) => <p class={styles.hint}>{props.children}</p>
