import { Select } from "../../../ui/menu/select"
import type { Grading } from "../grading"
import styles from "./controls.module.css"

/** A prop of the grade that is one of some names. The first one is what counts when the source says nothing. */
export function ChoiceRow(props: {
  grading: Grading
  prop: string
  label: string
  names: readonly string[]
  labels: readonly string[]
}) {
  const { grading, prop, label, names, labels } = props
  const shown = () => names.find((name) => name === grading.props()[prop]) ?? names[0]
  return (
    <div class={styles.row}>
      <span class={styles.label}>{label}</span>
      <Select
        class={styles.choice}
        title={label}
        value={shown()}
        options={names.map((value, i) => ({ value, label: labels[i]! }))}
        onChange={(name) => grading.set({ [prop]: name === names[0] ? undefined : name }, `Set ${label}`)}
      />
    </div>
  )
}
