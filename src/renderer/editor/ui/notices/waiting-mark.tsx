import styles from "./waiting-mark.module.css"

/** Beside whatever leads to something that can't go on without the person. */
export function WaitingMark() {
  return <span class={styles.mark} role="img" aria-label="Waits for you" />
}
