import { keepPointer, track } from "./pointer-drag"
import styles from "./sash.module.css"

const KEY_STEP_PX = 10

/** The edge between two places, which moves by a drag or the arrow keys. */
export function Sash(props: {
  /** "x" lies between left and right, "y" between top and bottom. */
  axis: "x" | "y"
  label: string
  /** The size in pixels of the place that it changes. */
  size: number
  min: number
  max: number
  /** The place lies behind the edge: at its right or below it. */
  isBehind?: boolean
  onResize: (size: number) => void
  /** A double click. */
  onReset?: () => void
}) {
  const sign = () => (props.isBehind ? -1 : 1)
  const resize = (size: number) => props.onResize(Math.round(Math.max(props.min, Math.min(props.max, size))))

  function drag(press: PointerEvent & { currentTarget: Element }): void {
    if (press.button !== 0) return
    // It doesn't take the focus: the arrow keys go on stepping through the film.
    press.preventDefault()
    keepPointer(press)
    const start = props.size
    const place = ({ clientX, clientY }: PointerEvent) => (props.axis === "x" ? clientX : clientY)
    track(
      (move) => resize(start + sign() * (place(move) - place(press))),
      () => {},
      () => props.onResize(start),
    )
  }

  function press(event: KeyboardEvent): void {
    const keys = props.axis === "x" ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"]
    const by = keys.indexOf(event.key)
    if (by < 0) return
    event.preventDefault()
    event.stopPropagation()
    resize(props.size + sign() * (by === 1 ? KEY_STEP_PX : -KEY_STEP_PX))
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved.
    <div
      class={`${styles.sash} ${styles[props.axis]}`}
      role="separator"
      tabIndex={0}
      aria-label={props.label}
      aria-orientation={props.axis === "x" ? "vertical" : "horizontal"}
      aria-valuenow={props.size}
      aria-valuemin={props.min}
      aria-valuemax={props.max}
      on:pointerdown={drag}
      on:keydown={press}
      onDblClick={() => props.onReset?.()}
    />
  )
}
