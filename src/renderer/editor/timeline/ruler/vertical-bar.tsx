/*
 * Shows a pane's scroll as a thumb and turns drags of it back into scroll values, which go to the
 * owner through onScroll. In a pane that runs upwards, scroll 0 has the thumb at the bottom, so
 * both directions are mirrored.
 */
import { createSignal, Show } from "solid-js"
import { clamp } from "../../../../shared/numbers"
import type { Pane } from "../../lanes/panes"
import { track } from "../../ui/pointer-drag"
import styles from "./bars.module.css"

const MIN_THUMB_H = 18
const MIN_BAR_H = 20

/** Scrolls the lanes of one pane. */
export function VerticalBar(props: { height: number; pane: Pane; onScroll: (scroll: number) => void }) {
  const [isHeld, setIsHeld] = createSignal(false)
  // The thumb takes the share of the content that is in view: with a height of 200 and a max of
  // 300 it is 200² / 500 = 80 px.
  const thumbH = () => Math.max(MIN_THUMB_H, props.height ** 2 / (props.height + props.pane.max))
  const top = () => {
    const share = props.pane.scroll / props.pane.max
    return (props.height - thumbH()) * (props.pane.isUp ? 1 - share : share)
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    event.stopPropagation()
    const { scroll, max, isUp } = props.pane
    // Scroll for each pixel of travel: 300 / (200 - 80) = 2.5 in that case. Every move counts from
    // the values at the press, so rounding doesn't add up.
    const perPx = (max / Math.max(1, props.height - thumbH())) * (isUp ? -1 : 1)
    setIsHeld(true)
    track(
      ({ clientY }) => props.onScroll(clamp(scroll + (clientY - event.clientY) * perPx, 0, max)),
      () => setIsHeld(false),
    )
  }

  return (
    <div class={styles.verticalBar}>
      <Show when={props.pane.max > 0.5 && props.height >= MIN_BAR_H}>
        <div
          class={styles.thumb}
          data-held={isHeld() ? "" : undefined}
          style={{ top: `${top()}px`, height: `${thumbH()}px` }}
          on:pointerdown={press}
        />
      </Show>
    </div>
  )
}
