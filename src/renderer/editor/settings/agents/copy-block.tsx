import { CopyButton } from "../../chat/view/copy-button"
import styles from "./agents.module.css"

/** A text that is made to be copied, whole and as it stands. */
export function CopyBlock(props: { label: string; text: string }) {
  return (
    <figure class={styles.copied}>
      <figcaption>
        {props.label}
        <CopyButton label={`Copy ${props.label}`} text={props.text} />
      </figcaption>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled with the keyboard */}
      <pre tabIndex={0}>{props.text}</pre>
    </figure>
  )
}
