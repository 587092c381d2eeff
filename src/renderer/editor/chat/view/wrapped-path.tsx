import { For } from "solid-js"
import styles from "./wrapped-path.module.css"

/** One path or several, whole and over as many lines as they need, which break between folders only. */
export function WrappedPath(props: { path: string }) {
  const segments = () => props.path.split(/(?<=[\\/])|(?<=, )/)
  return <For each={segments()}>{(segment) => <span class={styles.segment}>{segment}</span>}</For>
}
