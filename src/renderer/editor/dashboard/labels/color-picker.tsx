import { For, onCleanup } from "solid-js"
import { LABEL_COLORS, type LabelColor } from "../../../../shared/plan/labels"
import { takeEscape } from "../../ui/escape"
import { labelHue } from "../plan/chips"
import styles from "./color-picker.module.css"

/** The colours that a label can have. */
export function ColorPicker(props: {
  label: string
  color: LabelColor
  onPick: (color: LabelColor) => void
  /** Asked for by Escape. */
  onClose: () => void
}) {
  onCleanup(takeEscape(() => props.onClose()))
  return (
    <div class={styles.colors} role="radiogroup" aria-label={props.label}>
      <For each={LABEL_COLORS}>
        {(color) => (
          // biome-ignore lint/a11y/useSemanticElements: a native radio button can't be a disc of a colour.
          <button
            type="button"
            role="radio"
            style={labelHue(color)}
            aria-checked={color === props.color}
            aria-label={color}
            data-tip={color[0]!.toUpperCase() + color.slice(1)}
            onClick={() => props.onPick(color)}
          />
        )}
      </For>
    </div>
  )
}
