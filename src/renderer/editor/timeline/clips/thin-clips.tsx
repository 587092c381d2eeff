import { createEffect } from "solid-js"
import type { Clip } from "../../lanes/tracks"
import type { Viewport } from "../state/viewport"
import type { Timeline } from "../timeline"
import { clipFill, isDisabled, isSelected, lightened } from "./clip-look"
import { placeOf } from "./place"
import styles from "./thin-clips.module.css"

/** Narrower clips have no room for more than their colour. */
const THIN_PX = 6
/** From there on a dark line parts a clip from the one before it. */
const PARTED_PX = 2

/** How far a selected clip goes to white, which has no room for a frame. */
const SELECTED = 0.6
const OFFLINE = "#8f1d26"

export const isThin = (viewport: Viewport, { start, end }: Clip) => (end - start) * viewport.zoom() < THIN_PX

/** The thousands of clips that a long film has from afar, in one picture for each lane. */
export function ThinClips(props: { timeline: Timeline; clips: readonly Clip[] }) {
  const { timeline } = props
  const { project } = timeline
  let canvas!: HTMLCanvasElement

  createEffect(() => {
    const { from, to } = timeline.viewport.drawn()
    const scale = timeline.viewport.zoom() * devicePixelRatio
    canvas.width = Math.ceil((to - from) * scale)
    const context = canvas.getContext("2d")!
    const paint = (clip: Clip, isChosen: boolean) => {
      const [start, end] = timeline.lanes.spanOf(clip)
      const left = Math.round((start - from) * scale)
      const right = Math.max(left + 1, Math.round((end - from) * scale))
      const gap = (end - start) * timeline.viewport.zoom() < PARTED_PX ? 0 : 1
      context.fillStyle = isChosen ? lightened(fillOf(clip), SELECTED) : fillOf(clip)
      context.fillRect(left + gap, 0, right - left - gap, 1)
    }
    // They come last, so that they show while they are dragged across others.
    const chosen: Clip[] = []
    for (const clip of props.clips) {
      if (isSelected(project.selection, clip)) chosen.push(clip)
      else paint(clip, false)
    }
    for (const clip of chosen) paint(clip, true)
  })

  const fillOf = (clip: Clip) =>
    timeline.lanes.mediaOf(clip.node)?.error ? OFFLINE : clipFill(clip.node.tag, isDisabled(clip), false)

  // All of its height looks the same, so it is drawn one pixel high.
  return (
    <canvas
      ref={canvas}
      class={styles.clips}
      height={1}
      style={placeOf(timeline.viewport, timeline.viewport.drawn().from, timeline.viewport.drawn().to)}
    />
  )
}
