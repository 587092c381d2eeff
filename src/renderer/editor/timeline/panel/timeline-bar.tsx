import { Show } from "solid-js"
import { commandOf } from "../../commands/command"
import { CommandButton } from "../../commands/command-button"
import { IconButton } from "../../ui/buttons/button"
import { openContextMenu } from "../../ui/menu/context-menu"
import { settingsMenu } from "../menus/panel-menus"
import type { Timeline } from "../timeline"
import { TimeField } from "./time-field"
import styles from "./timeline-bar.module.css"

const SWITCHES: readonly (readonly [command: string, tip: string])[] = [
  ["timeline.nest", "Insert and overwrite scenes as nests or individual clips"],
  ["timeline.snap", "Snap in Timeline"],
  ["timeline.linked", "Linked Selection"],
  ["timeline.captions", "Show caption tracks"],
  ["markers.add", "Add Marker"],
]

/** The time, and how the timeline behaves. */
export function TimelineBar(props: { timeline: Timeline }) {
  return (
    <div class={styles.bar}>
      <TimeField timeline={props.timeline} />
      <div class={styles.buttons} role="toolbar" aria-label="Timeline">
        {SWITCHES.map(([command, tip]) => (
          <Show when={commandOf(command)}>
            <CommandButton command={command} tip={tip} iconSize={14} />
          </Show>
        ))}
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
