/*
 * Draws the scene's markers with a search box, colour filters, buttons for the picked ones and a
 * row for each marker in view. The panel keeps no state of its own: it reads the signals of the
 * marker list and calls its functions, so each change of query, filter or pick comes back through
 * shown and chosen. Clicking a row goes through the list, while opening a marker goes straight to
 * the edit dialog's action.
 */
import { For, Show } from "solid-js"
import { type Marker, markerColor } from "../../../../runtime/timing/markers"
import { openMarker } from "../../actions/markers/edit-markers"
import { colorEntries, markerMenu } from "../../actions/markers/marker-menu"
import { CommandButton } from "../../commands/command-button"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import { timeFormat } from "../../project/playback/preferences"
import { Button } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text/text-box"
import { HeadActions } from "../../ui/lists/head-actions"
import { openContextMenu } from "../../ui/menu/context-menu"
import { Empty } from "../../ui/notices/empty"
import { formatTime } from "../../ui/times/time-format"
import { markerListOf } from "./marker-list"
import styles from "./markers-panel.module.css"

/** The notes on the scene's timeline. */
export function MarkersPanel(props: { project: EditorProject }) {
  const { project } = props
  // The list's functions close over their state and don't use this, which is why pickAll,
  // deleteChosen and colorChosen can be handed on bare as handlers below.
  const list = markerListOf(project)
  // Select All takes only the markers that pass the filters, and the buttons beside it are
  // disabled while none of the picked ones is in view. A pressed colour button means that its
  // markers are shown. In a row, a click with a detail of 0 comes from the keyboard and opens the
  // marker; a mouse click counts from 1 and picks it.
  return (
    <div class={styles.markers}>
      <HeadActions>
        <CommandButton command="markers.add" icon="plus" iconSize={15} />
        <CommandButton command="markers.export" icon="download" iconSize={15} tip="Export Markers as CSV..." />
      </HeadActions>
      <div class={styles.search}>
        <TextBox
          icon="search"
          label="Search name and notes"
          placeholder="Search name and notes"
          value={list.query()}
          onInput={({ currentTarget }) => list.setQuery(currentTarget.value)}
        />
      </div>
      <div class={styles.colors} role="toolbar" aria-label="Colours to show">
        <For each={list.labels()}>
          {(label) => (
            <button
              type="button"
              aria-label={label}
              aria-pressed={!list.isHidden(label)}
              data-tip={label}
              style={{ color: markerColor(label) }}
              onClick={() => list.toggleLabel(label)}
            />
          )}
        </For>
      </div>
      <div class={styles.actions}>
        <Button kind="quiet" disabled={list.shown().length === 0} onClick={list.pickAll}>
          Select All
        </Button>
        <Button kind="quiet" disabled={list.chosen().length === 0} onClick={list.deleteChosen}>
          Delete
        </Button>
        <Button
          kind="quiet"
          disabled={list.chosen().length === 0}
          aria-haspopup="menu"
          onClick={(event) => openContextMenu(event, colorEntries(list.colorChosen))}
        >
          Color
        </Button>
        <span>{list.chosen().length} selected</span>
      </div>
      <Show when={list.shown().length > 0} fallback={<Nothing hasMarkers={list.all().length > 0} />}>
        <ul>
          <For each={list.shown()}>
            {(marker) => (
              <li>
                <button
                  type="button"
                  class={styles.marker}
                  aria-pressed={list.isPicked(marker)}
                  data-tip={marker.comment || undefined}
                  on:click={({ shiftKey, metaKey, ctrlKey, detail }) => {
                    // Enter opens a row that has the focus.
                    if (detail === 0) openMarker(project.picture, marker)
                    else list.click(marker, { isRange: shiftKey, isToggle: metaKey || ctrlKey })
                  }}
                  on:dblclick={({ shiftKey, metaKey, ctrlKey }) => {
                    // The two clicks of a double click have already gone to the list by now. With
                    // a modifier held they were meant for picking, so the dialog stays shut.
                    if (!shiftKey && !metaKey && !ctrlKey) openMarker(project.picture, marker)
                  }}
                  on:contextmenu={(event) => openContextMenu(event, markerMenu(project, marker))}
                >
                  <i style={{ background: marker.color }} />
                  <span>{marker.name || "Marker"}</span>
                  <time>{timeText(project.picture, marker)}</time>
                </button>
              </li>
            )}
          </For>
        </ul>
      </Show>
    </div>
  )
}

/**
 * Tells a scene without markers from one whose markers are all filtered out, since only the first
 * calls for the hint on adding one.
 */
function Nothing(props: { hasMarkers: boolean }) {
  return <Empty>{props.hasMarkers ? "No matching markers" : "No markers. Press M to add one at the playhead."}</Empty>
}

/**
 * A marker with a duration shows it in brackets after its time. Leading "00:" groups are cut from
 * the duration as long as two more groups follow: "00:00:05:12" becomes "05:12" and "00:00:00:12"
 * becomes "00:12", while "01:00:00:00" stays whole. The time itself is not shortened.
 */
function timeText(picture: Picture, { time, duration }: Marker): string {
  const text = (seconds: number) => formatTime(seconds, timeFormat(), picture.fps())
  // Empty hours would take the room of the name.
  return duration > 0 ? `${text(time)}  (${text(duration).replace(/^(00:)+(?=\d\d:)/, "")})` : text(time)
}
