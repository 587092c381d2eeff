/*
 * Edits an easing as text, in one of three modes: hold, ease or spring. The text in `value` is
 * what counts: mode and numbers are parsed from it, and each control writes a whole new text
 * through `onChange`. Only a drag on a handle is different. It keeps its curve in `live`, which
 * the drawing and the Bezier field show at once, and writes it when the handle is let go. `Curve`
 * itself stores nothing; it turns pointer positions into numbers and reports them.
 */
import { createSignal, For, Match, Show, Switch } from "solid-js"
import { easing } from "../../../../runtime/animation/easing"
import { clamp } from "../../../../shared/numbers"
import { Segments } from "../buttons/segments"
import { NumberField } from "../fields/numbers/number-field"
import { TextField } from "../fields/text/text-field"
import { track } from "../pointer-drag"
import styles from "./easing-editor.module.css"
import { type Bezier, bezierText, type EaseMode, parseEasing } from "./easing-text"

const MODES: readonly { value: EaseMode; label: string }[] = [
  { value: "hold", label: "Hold" },
  { value: "ease", label: "Ease" },
  { value: "spring", label: "Spring" },
]

/** What a click on a mode writes, also to start over. */
const FRESH: Record<EaseMode, string> = { hold: "steps(1)", ease: "easeInOut", spring: "spring(0.3,500)" }

/** Linear is what counts when nothing is written. */
const BEZIER_PRESETS = [
  { value: "", label: "Linear" },
  { value: "easeIn", label: "Ease In" },
  { value: "easeOut", label: "Ease Out" },
  { value: "easeInOut", label: "Ease In & Out" },
]

const SPRING_PRESETS = [
  { value: "gentle", label: "Gentle" },
  { value: "snappy", label: "Snappy" },
  { value: "bouncy", label: "Bouncy" },
  { value: "strong", label: "Strong" },
]

interface EasingEditorProps {
  /** As it is written. */
  value: unknown
  /** Absent is linear. */
  onChange: (easing: string | undefined) => void
}

/** The way from one keyframe's value to the next one's. */
export function EasingEditor(props: EasingEditorProps) {
  const [live, setLive] = createSignal<Bezier | null>(null)
  const parsed = () => parseEasing(props.value)
  const bezier = () => live() ?? parsed().bezier
  // Matches the values of the presets. "linear" and a value that is no text become "", which marks
  // Linear; a text such as "spring(1,500)" matches no preset, so none is marked.
  const preset = () => (typeof props.value === "string" && props.value !== "linear" ? props.value : "")
  const write = (easing: string) => props.onChange(easing || undefined)

  // A spring is written with both numbers, so the caller passes the one that didn't change from
  // the parsed value. That also replaces a preset's name with its numbers.
  function setSpring(bounce: number, duration: number): void {
    props.onChange(`spring(${bounce},${duration})`)
  }

  return (
    <div class={styles.editor}>
      <Segments
        label="Interpolation"
        options={MODES}
        value={parsed().mode}
        onPick={(mode) => props.onChange(FRESH[mode])}
      />
      <Curve
        easing={live() ? bezierText(bezier()) : props.value}
        handles={parsed().mode === "ease" ? bezier() : undefined}
        onDrag={setLive}
        onDrop={() => {
          // Read before it is cleared. A press without a move leaves it null, and then nothing is
          // written. Once cleared, the drawing follows `value` again.
          const dropped = live()
          setLive(null)
          if (dropped) props.onChange(bezierText(dropped))
        }}
      />
      <Switch>
        <Match when={parsed().mode === "ease"}>
          <Segments label="Presets" options={BEZIER_PRESETS} value={preset()} onPick={write} />
          <TextField
            label="Bezier"
            value={bezierText(bezier())}
            onChange={(text) => text && props.onChange(text.replace(/\s/g, ""))}
          />
        </Match>
        <Match when={parsed().mode === "hold"}>
          <NumberField
            label="Steps"
            value={parsed().steps}
            min={1}
            max={60}
            onChange={(steps = 1) => props.onChange(`steps(${Math.max(1, Math.round(steps))})`)}
          />
        </Match>
        <Match when={parsed().mode === "spring"}>
          <Segments label="Presets" options={SPRING_PRESETS} value={preset()} onPick={write} />
          <NumberField
            label="Bounce"
            value={parsed().bounce}
            step={0.05}
            min={-1}
            max={1}
            onChange={(bounce = 0.3) => setSpring(bounce, parsed().duration)}
          />
          <NumberField
            label="Dur"
            value={parsed().duration}
            step={10}
            min={10}
            max={10_000}
            unit="ms"
            onChange={(duration = 500) => setSpring(parsed().bounce, duration)}
          />
        </Match>
      </Switch>
    </div>
  )
}

// The drawing: a square of 132 units with a margin of 16. It shows values from -0.25 to 1.25, so that a spring's
// overshoot has room.
const SIZE = 132
const MARGIN = 16
/**
 * The size less both margins: 132 - 2 * 16.
 */
const ROOM = 100
const LOWEST = -0.25
const RANGE = 1.5

const toX = (progress: number) => MARGIN + ROOM * progress
/**
 * Turned over, since y grows downwards in a drawing: 1.25 lands at 16, the top margin, and -0.25
 * at 116.
 */
const toY = (value: number) => MARGIN + (1 - (value - LOWEST) / RANGE) * ROOM

const POINTS = 48

/**
 * Samples the easing instead of drawing a Bezier, so steps and springs go the same way. 48 steps
 * need 49 points to include both ends.
 */
function curvePath(value: unknown): string {
  const curve = easing(value)
  const points = Array.from({ length: POINTS + 1 }, (_, i) => {
    const progress = i / POINTS
    return `${toX(progress).toFixed(1)} ${toY(curve(progress)).toFixed(1)}`
  })
  return `M${points.join("L")}`
}

function Curve(props: {
  easing: unknown
  /** Shown where the curve can be bent. */
  handles?: Bezier
  onDrag: (bezier: Bezier) => void
  onDrop: () => void
}) {
  let drawing!: SVGSVGElement

  function grab(press: PointerEvent, knob: 0 | 1): void {
    press.preventDefault()
    track(({ clientX, clientY }) => {
      // Measured with each move, since the drawing may be shown at another size. At 264 pixels
      // wide, a pointer 132 pixels in is at 66 units, and (66 - 16) / 100 gives 0.5. The line for
      // the value undoes `toY` in the same way.
      const box = drawing.getBoundingClientRect()
      const along = (((clientX - box.left) * SIZE) / box.width - MARGIN) / ROOM
      const up = 1 - (((clientY - box.top) * SIZE) / box.height - MARGIN) / ROOM
      const at = [within(along, 0, 1), within(up * RANGE + LOWEST, LOWEST, LOWEST + RANGE)] as const
      // The other handle is taken over from the latest curve, so only the grabbed one moves. Knobs
      // are drawn only where there are handles, so they exist here.
      const [x1, y1, x2, y2] = props.handles!
      props.onDrag(knob === 0 ? [...at, x2, y2] : [x1, y1, ...at])
    }, props.onDrop)
  }

  return (
    <svg ref={drawing} class={styles.curve} viewBox={`0 0 ${SIZE} ${SIZE}`} aria-hidden="true">
      <rect class={styles.frame} x={toX(0)} y={toY(1)} width={ROOM} height={toY(0) - toY(1)} />
      <path class={styles.line} d={curvePath(props.easing)} />
      <Show when={props.handles}>
        {(handles) => (
          // The knobs stay the same while one of them is dragged.
          <For each={[0, 1] as const}>
            {(knob) => {
              // Knob 0 has the numbers at 0 and 1, knob 1 those at 2 and 3. The knob's number is
              // also the end of the curve its arm starts from: (0, 0) or (1, 1).
              const x = () => toX(handles()[knob * 2]!)
              const y = () => toY(handles()[knob * 2 + 1]!)
              return (
                <>
                  <line class={styles.arm} x1={toX(knob)} y1={toY(knob)} x2={x()} y2={y()} />
                  <circle class={styles.knob} cx={x()} cy={y()} r={5} on:pointerdown={(event) => grab(event, knob)} />
                </>
              )
            }}
          </For>
        )}
      </Show>
    </svg>
  )
}

/**
 * Two decimals keep the written text short. The limits used here have no more than two, so
 * rounding can't step over them.
 */
const within = (value: number, min: number, max: number) => Math.round(clamp(value, min, max) * 100) / 100
