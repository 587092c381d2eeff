import styles from "./path-text.module.css"

/** A path on one line. Where room is short its folder gives way, and the last part stays in view. */
export function PathText(props: {
  path: string
  /** The whole path, where a shorter one is shown. */
  tip?: string
}) {
  const cut = () => Math.max(props.path.lastIndexOf("/"), props.path.lastIndexOf("\\")) + 1
  return (
    <span class={styles.path} data-tip={props.tip ?? props.path}>
      <span>{props.path.slice(0, cut())}</span>
      <b>{props.path.slice(cut())}</b>
    </span>
  )
}
