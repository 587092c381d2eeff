import styles from "./progress.module.css"

/** How far something has come, from 0 to 1; without a value only that it goes on. */
export function Progress(props: { label: string; value?: number; class?: string }) {
  return <progress class={`${styles.progress} ${props.class ?? ""}`} aria-label={props.label} value={props.value} />
}
