import { For } from "solid-js"
import { gradeNumber } from "../../../../../runtime/grade/numbers"
import { clamp } from "../../../../../shared/numbers"
import type { ValueGesture } from "../../../ui/fields/value-gesture"
import type { Grading } from "../grading"
import styles from "./color-wheels.module.css"
import { Wheel, type WheelValue } from "./wheel"

const WHEELS = [
  { name: "shadows", label: "Shadows" },
  { name: "midtones", label: "Midtones" },
  { name: "highlights", label: "Highlights" },
]

/** What each value of a wheel is called in the grade, behind the wheel's own name. */
const ENDINGS = { hue: "Hue", amount: "Amount", level: "Level" } as const

export function ColorWheels({ grading }: { grading: Grading }) {
  // Even, as browsers draw a wrong line through the middle of a ring where that falls on a row of pixels.
  const size = () => 2 * Math.floor(clamp((grading.plotWidth() - 36) / 3, 60, 120) / 2)
  return (
    <div class={styles.wheels}>
      <For each={WHEELS}>
        {({ name, label }) => {
          const read = (key: keyof WheelValue) => gradeNumber(grading.props(), name + ENDINGS[key])
          const value = () => ({ hue: read("hue"), amount: read("amount"), level: read("level") })
          function begin(): ValueGesture<Partial<WheelValue>> {
            const { set, ...end } = grading.begin(`Set ${label} Wheel`)
            return {
              ...end,
              set(value) {
                const keys = Object.keys(value) as (keyof WheelValue)[]
                set(Object.fromEntries(keys.map((key) => [name + ENDINGS[key], value[key]])))
              },
            }
          }
          return <Wheel label={label} size={size()} value={value()} begin={begin} />
        }}
      </For>
    </div>
  )
}
