/*
 * Draws a time bar and turns presses on it into new times or new marks. The clock holds all that
 * is shown and takes every change; the bar itself knows only its measured width, from which the
 * scale between seconds and pixels follows. A press first asks whether a brace is under the
 * pointer and drags that, and otherwise moves the playhead for as long as the button is held.
 * Flags lie on the bar as buttons of their own and keep their presses from it.
 */
import { createMemo, createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { clamp } from "../../../../shared/numbers"
import { track } from "../../ui/pointer-drag"
import { rulerTicks } from "../../ui/times/ruler-ticks"
import { formatTime } from "../../ui/times/time-format"
import { hasMarks, markedRange, sameMarks } from "../marks/marks"
import { type Brace, braceAt, bracePath, withBrace } from "./braces"
import styles from "./scrub.module.css"
import type { Flag, ScrubClock } from "./scrub-clock"

/**
 * Ticks grow upwards from this height, the bottom edge of the bar.
 */
const HEIGHT = 22
const [TICK, LABELLED_TICK] = [3.5, 8]

/** All that a monitor plays, from end to end: a press goes there, and braces around the marked range can be dragged. */
export function Scrub(props: { clock: ScrubClock }) {
  // Taken out of the props once, so a bar stays with the clock it was made with. What changes is
  // read through the clock's methods.
  const { clock } = props
  const [width, setWidth] = createSignal(0)
  let bar!: HTMLDivElement
  onMount(() => {
    // Until the first measurement the width is 0: there are no ticks, and every time lies at the
    // left edge.
    const observer = new ResizeObserver(([entry]) => setWidth(entry!.contentRect.width))
    observer.observe(bar)
    onCleanup(() => observer.disconnect())
  })

  // Pixels for one second: 600 px for 20 s give 30. The lower limit keeps an empty film from
  // dividing by zero.
  const scale = () => width() / Math.max(0.001, clock.duration())
  const x = (time: number) => time * scale()
  const ticks = createMemo(() => {
    if (width() === 0) return ""
    const [fps, perSecond] = [clock.fps(), scale()]
    // At 30 px a second and 25 frames a second, frame 83 lies at 99.6 px and is drawn at 100.5.
    // The half puts the line in the middle of a pixel column instead of between two.
    return rulerTicks(0, clock.duration(), perSecond, fps)
      .map(({ frame, isLabelled }) => ({ at: (frame / fps) * perSecond, isLabelled }))
      .filter(({ at }) => at <= width())
      .map(({ at, isLabelled }) => `M${Math.round(at) + 0.5} ${HEIGHT}v-${isLabelled ? LABELLED_TICK : TICK}`)
      .join("")
  })
  const range = createMemo(() => {
    const marks = clock.marks()
    // The marks go along with the range, because a range has both ends even if only one was
    // marked, and only a marked end gets a brace.
    return hasMarks(marks) ? { ...markedRange(marks, clock.duration()), marks } : undefined
  })

  function timeAt({ clientX }: MouseEvent): number {
    const box = bar.getBoundingClientRect()
    // A drag may leave the bar, and then stays at its first or last moment.
    const share = clamp(clientX - box.left, 0, box.width) / Math.max(1, box.width)
    // Times land on whole frames: 100 px of 600 in a film of 20 s is 3.33 s, which at 25 frames a
    // second becomes frame 83, or 3.32 s.
    return Math.round(share * clock.duration() * clock.fps()) / clock.fps()
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    event.preventDefault()
    const { left, top } = bar.getBoundingClientRect()
    // Measured from the bar's corner, height included, since braces can't be taken hold of in the
    // rows of the flags.
    const brace = braceAt({ x: event.clientX - left, y: event.clientY - top }, clock.marks(), clock.duration(), x)
    if (brace) dragBrace(brace)
    else scrub(event)
  }

  function scrub(event: PointerEvent): void {
    const go = (to: PointerEvent) => clock.setTime(timeAt(to))
    go(event)
    track(go, () => {})
  }

  function dragBrace(brace: Brace): void {
    const first = clock.marks()
    // Stays the same as `first` until the pointer moves, so a mere press on a brace ends in
    // `cancelMarks` and not in a finished change.
    let last = first
    track(
      (to) => {
        last = withBrace(clock.marks(), brace, timeAt(to), clock.duration(), 1 / clock.fps())
        clock.setMarks(last, false)
      },
      () => (sameMarks(first, last) ? clock.cancelMarks() : clock.setMarks(last, true)),
      clock.cancelMarks,
    )
  }

  // Marks are compared with undefined, since 0 is a valid In. The playhead stops at the bar's
  // width, even for a time beyond the duration.
  return (
    <div
      ref={bar}
      class={styles.scrub}
      role="slider"
      tabIndex={-1}
      aria-label={clock.label}
      aria-valuemin={0}
      aria-valuemax={clock.duration()}
      aria-valuenow={clock.time()}
      aria-valuetext={formatTime(clock.time(), clock.format(), clock.fps())}
      on:pointerdown={press}
    >
      <Show when={range()}>
        {(shown) => (
          <div
            class={styles.range}
            style={{ left: `${x(shown().start)}px`, width: `${Math.max(0, x(shown().end) - x(shown().start))}px` }}
          />
        )}
      </Show>
      <svg aria-hidden="true">
        <path class={styles.ticks} d={ticks()} />
        <Show when={range()?.marks.in !== undefined}>
          <path class={styles.braces} d={bracePath(x(range()!.start), "in")} />
        </Show>
        <Show when={range()?.marks.out !== undefined}>
          <path class={styles.braces} d={bracePath(x(range()!.end), "out")} />
        </Show>
      </svg>
      <For each={clock.flags()}>{(flag) => <Flagged flag={flag} clock={clock} x={x} />}</For>
      <div class={styles.playhead} style={{ transform: `translateX(${Math.min(width(), x(clock.time()))}px)` }} />
    </div>
  )
}

/** A marker, with a second head at its end when it lasts. */
function Flagged(props: { flag: Flag; clock: ScrubClock; x: (time: number) => number }) {
  const { flag, clock } = props
  // Both heads lead to the start of the marker, also the one that stands at its end.
  const head = (time: number) => (
    <button
      type="button"
      class={styles.flag}
      tabIndex={-1}
      aria-label={flag.title || "Marker"}
      data-tip={flag.title}
      style={{ left: `${props.x(time)}px`, background: flag.color }}
      on:pointerdown={(event) => {
        // Else the press would reach the bar, which would go to the time under the pointer and
        // begin a drag.
        event.stopPropagation()
        if (event.button === 0) clock.setTime(flag.time)
      }}
      on:dblclick={() => flag.open?.()}
      on:contextmenu={(event) => {
        event.preventDefault()
        // The right button does nothing on pointerdown, so the playhead is moved here, before the
        // menu opens.
        clock.setTime(flag.time)
        flag.menu?.(event)
      }}
    />
  )
  return (
    <>
      <Show when={flag.duration > 0}>
        <div
          class={styles.stretch}
          style={{
            left: `${props.x(flag.time)}px`,
            width: `${props.x(flag.duration)}px`,
            background: flag.color,
          }}
        />
        {head(flag.time + flag.duration)}
      </Show>
      {head(flag.time)}
    </>
  )
}
