import { For } from "solid-js"
import styles from "./text-block.module.css"

export function TextBlock(props: { text: string; isCommand?: boolean }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
    <pre tabIndex={0} class={props.isCommand ? styles.command : styles.text}>
      {props.text}
    </pre>
  )
}

const LOOKS: Readonly<Record<string, string | undefined>> = {
  "@": styles.hunk,
  "+": styles.added,
  "-": styles.removed,
  "\\": styles.note,
}

/** What changed in a file, line by line. */
export function Patch(props: { text: string }) {
  const lines = () => props.text.replace(/\n$/, "").split("\n")
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
    <pre tabIndex={0} class={styles.diff}>
      <For each={lines()}>{(line) => <span class={LOOKS[line.charAt(0)]}>{line || " "}</span>}</For>
    </pre>
  )
}
