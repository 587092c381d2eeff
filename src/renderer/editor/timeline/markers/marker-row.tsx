/*
 * Draws a flag for each marker that overlaps the drawn span of the timeline, and for a marker with
 * a duration also a band and a second flag at its end. The viewport turns times into percentages
 * of the strip, so positions follow it without measuring. A press scrubs and moves playback, a
 * double click opens the marker, and a right click goes to it and then opens its menu.
 */
import { For, Show } from "solid-js"
import type { Marker } from "../../../../runtime/timing/markers"
import { goToMarker, liveMarkers, openMarker } from "../../actions/markers/edit-markers"
import { markerMenu } from "../../actions/markers/marker-menu"
import { openContextMenu } from "../../ui/menu/context-menu"
import { scrub } from "../gestures/view/scrub"
import type { Timeline } from "../timeline"
import styles from "./marker-row.module.css"

/** The scene's markers along the top of the ruler, as far as they are in view. */
export function MarkerRow(props: { timeline: Timeline }) {
  const { timeline } = props
  const { project } = timeline
  const markers = liveMarkers(project.picture)
  // Both ends count as in view: a marker at 3 that lasts 2 still shows when the drawn span begins
  // at 5.
  const shown = () => {
    const { from, to } = timeline.viewport.drawn()
    return markers().filter(({ time, duration }) => time + duration >= from && time <= to)
  }
  const place = (time: number) => `${timeline.viewport.onStrip(time)}%`

  function press(event: PointerEvent, { time }: Marker): void {
    // Other buttons pass through untouched, so a right press can still lead to the context menu.
    if (event.button !== 0) return
    event.stopPropagation()
    scrub(timeline, event)
    // Comes after `scrub`, so that playback ends the press on the marker's own time and not on
    // wherever within the flag the pointer landed.
    project.playback.setTime(time)
  }

  return (
    <For each={shown()}>
      {(marker) => {
        // `For` keeps its rows by object identity, so this is worked out once per marker object; a
        // marker changed in place would keep its old shape.
        const isRange = marker.duration > 0
        const flag = (time: number, half?: "left" | "right") => (
          <button
            type="button"
            class={styles.flag}
            tabIndex={-1}
            aria-label={marker.name || "Marker"}
            data-tip={[marker.name, marker.comment].filter(Boolean).join("\n") || undefined}
            data-half={half}
            style={{ left: place(time), color: marker.color }}
            on:pointerdown={(event) => press(event, marker)}
            on:dblclick={() => openMarker(project.picture, marker)}
            on:contextmenu={(event) => {
              goToMarker(project, marker)
              openContextMenu(event, markerMenu(project, marker))
            }}
          />
        )
        return (
          <>
            <Show when={isRange}>
              <div
                class={styles.range}
                style={{
                  left: place(marker.time),
                  width: `${marker.duration}%`,
                  background: marker.color,
                }}
              />
              {flag(marker.time + marker.duration, "right")}
            </Show>
            {flag(marker.time, isRange ? "left" : undefined)}
          </>
        )
      }}
    </For>
  )
}
