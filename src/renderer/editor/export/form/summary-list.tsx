import { For } from "solid-js"
import styles from "./summary-list.module.css"

/** What comes out, row by row. A part of a row never breaks in two. */
export function SummaryList(props: { rows: readonly (readonly [label: string, text: string])[] }) {
  return (
    <dl class={styles.summary}>
      <For each={props.rows}>
        {([label, text]) => (
          <>
            <dt>{label}</dt>
            <dd>
              <For each={text.split(" · ")}>
                {(part, i) => (
                  <>
                    {i() > 0 && " · "}
                    <span data-whole={text.includes(" · ") ? "" : undefined}>{part}</span>
                  </>
                )}
              </For>
            </dd>
          </>
        )}
      </For>
    </dl>
  )
}
