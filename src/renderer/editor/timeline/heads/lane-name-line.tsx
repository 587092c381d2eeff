import { type Accessor, Show } from "solid-js"
import { laneName, renamed } from "../../lanes/state/lane-state"
import type { Lane } from "../../lanes/tracks"
import { NameEdit } from "../../ui/fields/text/name-edit"
import type { Timeline } from "../timeline"
import styles from "./lane-head.module.css"

/** The lane's name, or the field to change it. */
export function LaneNameLine(props: { timeline: Timeline; lane: Accessor<Lane> }) {
  const { lane } = props
  const { marks, project } = props.timeline
  const name = () => laneName(project.view.tracks(), lane())
  return (
    <Show
      when={marks.renaming() === lane().id}
      fallback={
        <span
          class={styles.name}
          data-tip={name()}
          on:dblclick={(event) => {
            event.stopPropagation()
            marks.setRenaming(lane().id)
          }}
        >
          {name()}
        </span>
      }
    >
      <NameEdit
        isPlain
        label="Track name"
        name={name()}
        onEnd={(typed) => {
          marks.setRenaming(null)
          if (typed !== undefined) project.view.setLane(lane().id, renamed(lane(), typed))
        }}
      />
    </Show>
  )
}
