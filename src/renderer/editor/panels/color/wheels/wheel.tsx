/*
 * Draws a colour wheel with a level slider beside it, both worked by pointer or by keys. The
 * values come in through props and nothing is kept here: each change goes out through `begin`, and
 * the puck and the knob move when the new value comes back. A gesture names only the values it
 * changes, hue and amount from the ring or level from the slider, so one leaves the other alone.
 */
import { clamp } from "../../../../../shared/numbers"
import { setOnce, slideValue, type ValueGesture } from "../../../ui/fields/value-gesture"
import styles from "./wheel.module.css"
import { levelAt, puckAt, wheelAt } from "./wheel-places"

export interface WheelValue {
  /** In degrees: 0 is red, 120 green, 240 blue. */
  hue: number
  /**
   * From 0 in the middle of the wheel to 100 at the puck's full reach.
   */
  amount: number
  /**
   * From -100 to 100; 0 is the middle of the slider.
   */
  level: number
}

/** Room above and below the level's line. */
const ENDS = 8

/** Pushes colours towards a hue, and makes them lighter or darker. */
export function Wheel(props: {
  label: string
  /** Its height and width in pixels. */
  size: number
  value: WheelValue
  begin: () => ValueGesture<Partial<WheelValue>>
}) {
  // At a size of 120 the puck goes up to 42 pixels from the middle.
  const reach = () => props.size / 2 - 18
  const puck = () => puckAt(props.value.hue, props.value.amount, reach())
  // At a size of 120, level 100 is at 8 pixels from the top, 0 at 60 and -100 at 112.
  const knob = () => ENDS + (props.size / 2 - ENDS) * (1 - props.value.level / 100)

  function turn(press: PointerEvent & { currentTarget: HTMLElement }): void {
    // Measured once, at the press; the whole drag counts from this middle.
    const { left, top, width, height } = hold(press)
    slideValue(press, props.begin, ({ clientX, clientY }) =>
      wheelAt(clientX - left - width / 2, clientY - top - height / 2, reach()),
    )
  }

  function lift(press: PointerEvent & { currentTarget: HTMLElement }): void {
    const { top, height } = hold(press)
    // Upwards is positive. In a slider 120 high, half the way is 52 pixels, so 26 above the middle
    // gives level 50.
    slideValue(press, props.begin, ({ clientY }) => ({
      level: levelAt(top + height / 2 - clientY, height / 2 - ENDS),
    }))
  }

  // The hue goes round: 355 and a step of 10 give 5. Adding 360 first keeps a step below 0
  // positive, so 0 and -10 give 350. The amount stops at its ends instead.
  const stepTurn = (x: number, y: number) => ({
    hue: (props.value.hue + x + 360) % 360,
    amount: clamp(props.value.amount + y, 0, 100),
  })
  // Right raises the level as up does, and left lowers it as down does.
  const stepLift = (x: number, y: number) => ({ level: clamp(props.value.level + x + y, -100, 100) })
  const onArrow = (step: (x: number, y: number) => Partial<WheelValue>) => (event: KeyboardEvent) => {
    const arrow = ARROWS[event.key]
    // Other keys, such as Tab, keep what they do in the browser.
    if (!arrow) return
    event.preventDefault()
    event.stopPropagation()
    const by = event.shiftKey ? 10 : 1
    // Each key press is a whole gesture of its own, begun and ended here.
    setOnce(props.begin, step(arrow[0] * by, arrow[1] * by))
  }

  return (
    <figure class={styles.wheel} style={{ "--size": `${props.size}px` }}>
      <figcaption>{props.label}</figcaption>
      <div
        class={styles.level}
        role="slider"
        tabIndex={0}
        aria-label={`${props.label} luminance`}
        aria-orientation="vertical"
        aria-valuemin={-100}
        aria-valuemax={100}
        aria-valuenow={props.value.level}
        on:pointerdown={(press) => press.button === 0 && lift(press)}
        on:dblclick={() => setOnce(props.begin, { level: 0 })}
        on:keydown={onArrow(stepLift)}
      >
        <i style={{ top: `${knob()}px` }} />
      </div>
      <div
        class={styles.ring}
        role="slider"
        tabIndex={0}
        aria-label={`${props.label} wheel`}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={props.value.amount}
        aria-valuetext={`hue ${props.value.hue}, amount ${props.value.amount}`}
        on:pointerdown={(press) => press.button === 0 && turn(press)}
        on:dblclick={() => setOnce(props.begin, { hue: 0, amount: 0 })}
        on:keydown={onArrow(stepTurn)}
      >
        <i style={{ transform: `translate(${puck()[0]}px, ${puck()[1]}px)` }} />
      </div>
    </figure>
  )
}

/**
 * Up is positive here, while pixels on the screen count downwards.
 */
const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
}

/** Gives the keys to what is pressed, which a press that is taken doesn't do by itself. */
function hold(press: PointerEvent & { currentTarget: HTMLElement }): DOMRect {
  press.preventDefault()
  press.currentTarget.focus({ preventScroll: true })
  return press.currentTarget.getBoundingClientRect()
}
