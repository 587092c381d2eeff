/*
 * A bar that shows which part of the time is in view, and changes it. Its thumb is derived from
 * the viewport, and a press on any part runs through one handler that writes scroll and zoom back
 * to the viewport. Values taken at the press stay fixed for the whole drag, although the thumb
 * itself changes under it.
 */
import { createSignal } from "solid-js"
import { clamp } from "../../../../shared/numbers"
import { track } from "../../ui/pointer-drag"
import { laneX } from "../gestures/pointer"
import type { Timeline } from "../timeline"
import styles from "./bars.module.css"
import { jumpTo, zoomThumb } from "./zoom-thumb"

/** The least that a handle can zoom to, in seconds. */
const MIN_VIEW = 0.05

/** Scrolls by its thumb, and zooms by the thumb's ends. */
export function ZoomBar(props: { timeline: Timeline }) {
  const { timeline } = props
  const { project, viewport } = timeline
  const [isHeld, setIsHeld] = createSignal(false)
  const seen = () => viewport.laneW() / viewport.zoom()
  // Reaches past the scene's end when the view does: 60 s of scene, scrolled to 50 with 20 in
  // view, make 70. The floor keeps it above 0 for an empty scene.
  const whole = () => Math.max(project.picture.duration(), viewport.scroll() + seen(), 0.001)
  const range = () => Math.max(0, whole() - seen())
  const thumb = () => zoomThumb(viewport.laneW(), whole(), seen(), viewport.scroll())

  function press(event: PointerEvent, part: "thumb" | "start" | "end" | "track"): void {
    if (event.button !== 0) return
    // The parts lie inside each other, so a press on a handle would otherwise also count for the
    // thumb and the track.
    event.stopPropagation()
    // Taken before the jump below, so that the track's last callback undoes that as well.
    const before = { zoom: viewport.zoom(), scroll: viewport.scroll() }
    if (part === "track") viewport.setScroll(jumpTo(thumb(), laneX(timeline, event), range()))
    // Read after the jump, so that a drag that began on the track goes on from where it landed.
    const [start, end] = [viewport.scroll(), viewport.scroll() + seen()]
    const [all, most, { perPx }] = [whole(), range(), thumb()]
    setIsHeld(true)
    track(
      ({ clientX }) => {
        const dx = clientX - event.clientX
        if (part === "thumb" || part === "track") {
          viewport.setScroll(clamp(start + dx * perPx, 0, most))
          return
        }
        // Handles move by the scale of the whole bar: 50 px of 1000 over 100 s are 5 s.
        const by = (dx / viewport.laneW()) * all
        // The other end stays put, and the view never gets shorter than MIN_VIEW unless it already
        // was when the press began.
        const from = part === "start" ? clamp(start + by, 0, Math.max(0, end - MIN_VIEW)) : start
        const to = part === "end" ? Math.max(start + MIN_VIEW, end + by) : end
        viewport.setZoom(viewport.laneW() / (to - from))
        viewport.setScroll(from)
      },
      () => setIsHeld(false),
      () => {
        setIsHeld(false)
        viewport.setZoom(before.zoom)
        viewport.setScroll(before.scroll)
      },
    )
  }

  return (
    <div class={styles.zoomBar}>
      <div class={styles.track} on:pointerdown={(event) => press(event, "track")}>
        <div
          class={styles.thumb}
          data-held={isHeld() ? "" : undefined}
          style={{ left: `${thumb().left}px`, width: `${thumb().width}px` }}
          on:pointerdown={(event) => press(event, "thumb")}
        >
          <i data-tip="Drag to zoom" on:pointerdown={(event) => press(event, "start")} />
          <i data-tip="Drag to zoom" on:pointerdown={(event) => press(event, "end")} />
        </div>
      </div>
    </div>
  )
}
