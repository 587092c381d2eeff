import { type Accessor, createMemo, Show } from "solid-js"
import { shownPart } from "../../lanes/panes"
import { laneName, renamed } from "../../lanes/state/lane-state"
import type { Lane } from "../../lanes/tracks"
import { LetterButton } from "../../ui/buttons/letter-button"
import { oneStop } from "../../ui/buttons/one-stop"
import { NameEdit } from "../../ui/fields/name-edit"
import { Icon, type IconName } from "../../ui/icon"
import { openContextMenu } from "../../ui/menu/context-menu"
import { dragLaneEdge } from "../gestures/lane-edge"
import { keyframeMenu, laneMenu, tintMenu } from "../menus/lane-menus"
import { recording, toggleTake } from "../recording/take"
import type { Timeline } from "../timeline"
import { NAME_LINE_H } from "../view/sizes"
import {
  hasSound,
  isHidden,
  isMuted,
  isPatched,
  laneHas,
  toggleHeight,
  toggleHidden,
  toggleKeyRows,
  toggleLane,
  toggleMute,
  togglePatch,
} from "./lane-actions"
import styles from "./lane-head.module.css"

/** A smaller part of a head shows no controls: it would look broken. */
const SLIVER_H = 20

/** The controls of one lane, at its left. They stay in the part of the lane that is in view. */
export function LaneHead(props: { timeline: Timeline; lane: Accessor<Lane> }) {
  const { timeline, lane } = props
  const { project } = timeline
  const side = lane().side
  const has = (name: Parameters<typeof laneHas>[2]) => laneHas(timeline, lane(), name)
  const toggle = (name: Parameters<typeof laneHas>[2]) => () => toggleLane(timeline, lane(), name)
  const part = () => {
    const height = timeline.layout.clipH(lane())
    if (side === "caption") return { top: 0, height }
    const top = timeline.layout.pane(side).tops[lane().n - 1]
    return top === undefined ? { top: 0, height } : shownPart(top, height, timeline.layout.sizes()[side])
  }
  const tint = () => project.view.laneState(lane().id).tint
  const isRecording = () => recording() === lane().id
  const isRenaming = () => timeline.marks.renaming() === lane().id
  const hasNameLine = () => side === "caption" || part().height >= NAME_LINE_H
  const name = () => laneName(project.view.tracks(), lane())
  const sounds = createMemo(() => hasSound(lane()))
  const muted = createMemo(() => isMuted(timeline.lanes, lane()))
  const hidden = createMemo(() => isHidden(timeline.lanes, lane()))

  return (
    <div
      ref={oneStop}
      class={styles.head}
      role="toolbar"
      aria-label={`${lane().id} ${name()}`}
      data-tip={hasNameLine() ? undefined : name()}
      data-locked={has("locked") ? "" : undefined}
      data-active={timeline.marks.headLane() === lane().id ? "" : undefined}
      style={{ "--tint": tint() }}
      data-tinted={tint() ? "" : undefined}
      on:pointerdown={() => timeline.marks.setHeadLane(lane().id)}
      on:dblclick={(event) => {
        const isOwn = event.target instanceof Element && !event.target.closest("button, input")
        if (isOwn) toggleHeight(timeline, lane())
      }}
      on:contextmenu={(event) => openContextMenu(event, laneMenu(timeline, lane()))}
    >
      <button
        type="button"
        class={styles.tint}
        aria-label="Track colour"
        data-tip="Track colour"
        on:click={(event) => openContextMenu(event, tintMenu(timeline.project.view, lane()))}
      />
      <Show when={part().height >= SLIVER_H}>
        <div class={styles.body} style={{ top: `${part().top}px`, height: `${part().height}px` }}>
          <Show when={side !== "caption"} fallback={<span class={styles.badge}>{lane().id}</span>}>
            <button
              type="button"
              class={`${styles.badge} ${styles.patch}`}
              aria-label={`Source patch ${lane().id}`}
              aria-pressed={isPatched(timeline, lane())}
              data-tip={
                isPatched(timeline, lane())
                  ? "Source patch: Insert and Overwrite land on this track"
                  : "Patch the source to this track"
              }
              on:click={() => togglePatch(timeline, lane())}
            >
              {isPatched(timeline, lane()) ? lane().id : ""}
            </button>
            <button
              type="button"
              class={styles.badge}
              aria-label={`Target ${lane().id}`}
              aria-pressed={has("target")}
              data-tip={
                (hasNameLine() ? "" : `${name()}. `) +
                (has("target")
                  ? "Targeted: paste and add edit act on this track"
                  : "Not targeted: paste and add edit skip this track")
              }
              on:click={toggle("target")}
            >
              {lane().id}
            </button>
          </Show>
          <div class={styles.main}>
            {/* On a low track the name is typed in their place. */}
            <div class={styles.toggles} hidden={isRenaming() && !hasNameLine()}>
              <HeadButton
                icon={has("locked") ? "lock" : "unlock"}
                pressed={has("locked")}
                title={has("locked") ? "Unlock track" : "Lock track"}
                press={toggle("locked")}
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
                  press={toggle("syncLock")}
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
              <Show when={side === "video" && sounds()}>
                <HeadButton
                  icon={muted() ? "speakerOff" : "speaker"}
                  pressed={muted()}
                  title={muted() ? "Unmute track" : "Mute track"}
                  press={() => toggleMute(timeline, lane())}
                />
              </Show>
              <Show when={side === "audio"}>
                <LetterButton
                  letter="M"
                  pressed={muted()}
                  title={muted() ? "Unmute track" : "Mute track"}
                  disabled={!sounds()}
                  press={() => toggleMute(timeline, lane())}
                />
                <LetterButton
                  letter="S"
                  pressed={has("solo")}
                  title={has("solo") ? "Stop soloing track" : "Solo track in the monitor"}
                  press={toggle("solo")}
                />
                <HeadButton
                  icon={isRecording() ? "micFilled" : "mic"}
                  pressed={isRecording()}
                  live
                  title={isRecording() ? "Stop voice-over recording" : "Record a voice-over"}
                  press={() => toggleTake(timeline.project, lane())}
                />
              </Show>
              <Show when={side === "video" && timeline.layout.keyRows(lane()).length > 0}>
                <HeadButton
                  icon="diamond"
                  last
                  pressed={timeline.layout.isOpen(lane())}
                  title="Show keyframes"
                  press={() => toggleKeyRows(timeline, lane())}
                />
              </Show>
              <Show when={side === "audio"}>
                <HeadButton
                  icon="diamond"
                  last
                  pressed={has("automation") || timeline.layout.isOpen(lane())}
                  title="Show keyframes: clip keyframes, volume automation or keyframe rows"
                  press={(event) => openContextMenu(event, keyframeMenu(timeline, lane()))}
                />
              </Show>
            </div>
            <Show when={hasNameLine() || isRenaming()}>
              <Show
                when={isRenaming()}
                fallback={
                  <span
                    class={styles.name}
                    data-tip={name()}
                    on:dblclick={(event) => {
                      event.stopPropagation()
                      timeline.marks.setRenaming(lane().id)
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
                    timeline.marks.setRenaming(null)
                    if (typed !== undefined) project.view.setLane(lane().id, renamed(lane(), typed))
                  }}
                />
              </Show>
            </Show>
          </div>
        </div>
      </Show>
      <Show when={side !== "caption"}>
        <div
          class={styles.edge}
          data-up={side === "video" ? "" : undefined}
          data-tip="Drag to change the track height"
          on:pointerdown={(event) => dragLaneEdge(timeline, event, lane())}
        />
      </Show>
    </div>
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
