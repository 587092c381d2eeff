import { Show } from "solid-js"
import { commandOf, run } from "../../commands/command"
import { CommandButton } from "../../commands/command-button"
import { IconButton } from "../../ui/buttons/button"
import { oneStop } from "../../ui/buttons/one-stop"
import { openContextMenu } from "../../ui/menu/context-menu"
import { settingsMenu } from "../menus/panel-menus"
import { display } from "../state/display"
import type { Timeline } from "../timeline"
import { TimeField } from "./time-field"
import styles from "./timeline-bar.module.css"

/** The time, and how the timeline behaves. */
export function TimelineBar(props: { timeline: Timeline }) {
  const hasCaptions = () => props.timeline.lanes.tracks().captions.length > 0
  return (
    <div class={styles.bar}>
      <TimeField timeline={props.timeline} />
      <div ref={oneStop} class={styles.buttons} role="toolbar" aria-label="Timeline">
        <BarButton command="timeline.nest" tip="Insert and overwrite scenes as nests or individual clips" />
        <BarButton command="timeline.snap" tip="Snap in Timeline" />
        <BarButton command="timeline.linked" tip="Linked Selection" />
        <IconButton
          icon="captions"
          label="Show caption tracks"
          iconSize={14}
          pressed={hasCaptions() && display("captions")}
          disabled={!hasCaptions()}
          onClick={() => run("timeline.captions")}
        />
        <BarButton command="markers.add" tip="Add Marker" />
        <IconButton
          icon="tool"
          label="Timeline Display Settings"
          iconSize={14}
          onClick={(event) => openContextMenu(event, settingsMenu(props.timeline))}
        />
      </div>
    </div>
  )
}

const BarButton = (props: { command: string; tip: string }) => (
  <Show when={commandOf(props.command)}>
    <CommandButton command={props.command} tip={props.tip} iconSize={14} />
  </Show>
)
