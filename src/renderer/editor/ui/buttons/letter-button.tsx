import styles from "./letter-button.module.css"

interface LetterButtonProps {
  /** M mutes, S solos. */
  letter: "M" | "S"
  title: string
  pressed: boolean
  disabled?: boolean
  press: () => unknown
}

/** What a sound desk has beside each fader. */
export function LetterButton(props: LetterButtonProps) {
  return (
    <button
      type="button"
      class={styles.letter}
      data-letter={props.letter}
      aria-label={props.title}
      aria-pressed={props.pressed}
      data-tip={props.title}
      disabled={props.disabled}
      on:click={() => void props.press()}
    >
      {props.letter}
    </button>
  )
}
