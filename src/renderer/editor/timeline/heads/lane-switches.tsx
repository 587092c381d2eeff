import { type Accessor, createMemo, Show } from "solid-js"
import type { LaneSwitch } from "../../lanes/state/lane-state"
import type { Lane } from "../../lanes/tracks"
import { LetterButton } from "../../ui/buttons/letter-button"
import { Icon, type IconName } from "../../ui/icon"
import { openContextMenu } from "../../ui/menu/context-menu"
import { keyframeMenu } from "../menus/lane-menus"
import { recording, toggleTake } from "../recording/take"
import type { Timeline } from "../timeline"
import {
  hasSound,
  isHidden,
  isMuted,
  laneHas,
  toggleHidden,
  toggleKeyRows,
  toggleLane,
  toggleMute,
} from "./lane-actions"
import styles from "./lane-head.module.css"

interface LaneSwitchesProps {
  timeline: Timeline
  lane: Accessor<Lane>
}

/** What can be turned on and off of a lane, by the side of the timeline that it is on. */
export function LaneSwitches(props: LaneSwitchesProps) {
  const { timeline, lane } = props
  const { view } = timeline.project
  const side = lane().side
  const has = (name: LaneSwitch) => laneHas(view, lane(), name)
  const hidden = createMemo(() => isHidden(timeline.lanes, lane()))
  return (
    <>
      <HeadButton
        icon={has("locked") ? "lock" : "unlock"}
        pressed={has("locked")}
        title={has("locked") ? "Unlock track" : "Lock track"}
        press={() => toggleLane(view, lane(), "locked")}
      />
      <Show when={side !== "caption"}>
        <HeadButton
          icon={has("syncLock") ? "syncLock" : "syncUnlock"}
          pressed={has("syncLock")}
          calm
          title={
            has("syncLock")
              ? "Sync lock on: ripple edits move this track too"
              : "Sync lock off: ripple edits leave this track alone"
          }
          press={() => toggleLane(view, lane(), "syncLock")}
        />
      </Show>
      <Show when={side !== "audio"}>
        <HeadButton
          icon={hidden() ? "eyeOff" : "eye"}
          pressed={hidden()}
          title={hidden() ? "Show track" : "Hide track"}
          disabled={lane().clips.length === 0}
          press={() => toggleHidden(timeline, lane())}
        />
      </Show>
      <Show when={side !== "caption"}>
        <SoundSwitches timeline={timeline} lane={lane} />
        <KeyframeSwitch timeline={timeline} lane={lane} />
      </Show>
    </>
  )
}

/** A lane of pictures can only be muted, and that where its clips have sound. */
function SoundSwitches({ timeline, lane }: LaneSwitchesProps) {
  const { view } = timeline.project
  const sounds = createMemo(() => hasSound(lane()))
  const muted = createMemo(() => isMuted(timeline.lanes, lane()))
  const muteTitle = () => (muted() ? "Unmute track" : "Mute track")
  const mute = () => toggleMute(timeline, lane())
  const isSolo = () => laneHas(view, lane(), "solo")
  const isRecording = () => recording() === lane().id
  return (
    <Show
      when={lane().side === "audio"}
      fallback={
        <Show when={sounds()}>
          <HeadButton icon={muted() ? "speakerOff" : "speaker"} pressed={muted()} title={muteTitle()} press={mute} />
        </Show>
      }
    >
      <LetterButton letter="M" pressed={muted()} title={muteTitle()} disabled={!sounds()} press={mute} />
      <LetterButton
        letter="S"
        pressed={isSolo()}
        title={isSolo() ? "Stop soloing track" : "Solo track in the monitor"}
        press={() => toggleLane(view, lane(), "solo")}
      />
      <HeadButton
        icon={isRecording() ? "micFilled" : "mic"}
        pressed={isRecording()}
        live
        title={isRecording() ? "Stop voice-over recording" : "Record a voice-over"}
        press={() => toggleTake(timeline.project, lane())}
      />
    </Show>
  )
}

/** Sounds have more than one kind of keyframes to show, and so a menu. */
function KeyframeSwitch({ timeline, lane }: LaneSwitchesProps) {
  const { layout, project } = timeline
  return (
    <Show
      when={lane().side === "audio"}
      fallback={
        <Show when={layout.keyRows(lane()).length > 0}>
          <HeadButton
            icon="diamond"
            last
            pressed={layout.isOpen(lane())}
            title="Show keyframes"
            press={() => toggleKeyRows(timeline, lane())}
          />
        </Show>
      }
    >
      <HeadButton
        icon="diamond"
        last
        pressed={laneHas(project.view, lane(), "automation") || layout.isOpen(lane())}
        title="Show keyframes: clip keyframes, volume automation or keyframe rows"
        press={(event) => openContextMenu(event, keyframeMenu(timeline, lane()))}
      />
    </Show>
  )
}

interface HeadButtonProps {
  icon: IconName
  title: string
  pressed: boolean
  /** On is how it usually is, so it stays quiet. */
  calm?: boolean
  /** While it is on, somebody is being recorded. */
  live?: boolean
  /** Stands at the right end. */
  last?: boolean
  disabled?: boolean
  press: (event: MouseEvent) => unknown
}

function HeadButton(props: HeadButtonProps) {
  return (
    <button
      type="button"
      class={styles.toggle}
      data-calm={props.calm ? "" : undefined}
      data-live={props.live ? "" : undefined}
      data-last={props.last ? "" : undefined}
      aria-label={props.title}
      aria-pressed={props.pressed}
      data-tip={props.title}
      disabled={props.disabled}
      on:click={(event) => void props.press(event)}
    >
      <Icon
        name={props.icon}
        size={props.icon === "diamond" ? 10 : 13}
        fill={props.icon === "diamond" && props.pressed}
      />
    </button>
  )
}
