import { type Accessor, createMemo, For, Show } from "solid-js"
import { type Clip, keyOf, type Lane } from "../../lanes/tracks"
import type { Timeline } from "../timeline"
import { ClipView } from "./clip-view"
import { GhostClips } from "./ghost-clips"
import styles from "./lane-clips.module.css"
import { coveredTail, type Hatch, laneOverlaps, laneTransitions } from "./overlaps"
import { placeOf } from "./place"
import { clipsBetween } from "./shown-clips"
import { createSlots } from "./slots"
import { isThin, ThinClips } from "./thin-clips"

/** A lower hatch has no room for words. */
const LABELLED_H = 32
const MIN_LABEL_W = 34

/** What lies on one lane, as far as it is in view. */
export function LaneClips(props: { timeline: Timeline; lane: Accessor<Lane> }) {
  const { timeline, lane } = props
  const { project } = timeline
  const shown = createMemo(
    () => {
      const { from, to } = timeline.viewport.drawn()
      const reach = timeline.lanes.reach()
      return clipsBetween(lane().clips, from - reach, to + reach)
    },
    [],
    { equals: isSame },
  )
  const thin = createMemo(() => shown().filter((clip) => isThin(timeline.viewport, clip)), [], { equals: isSame })
  const wide = createMemo(() => shown().filter((clip) => !isThin(timeline.viewport, clip)), [], { equals: isSame })
  const slots = createSlots<Clip>(wide, ({ node, owner }) =>
    owner === node ? (timeline.lanes.tracks().keys.get(owner) ?? keyOf(node)) : keyOf(node),
  )
  /** Seconds of the scene for each one of the clip's own clock. */
  function scaleOf(clip: Clip): number {
    const span = project.picture.spans()?.get(clip.node)
    return span ? (clip.end - clip.start) / Math.max(1e-9, span.end - span.start) : 1
  }
  const hatches = createMemo(() => {
    const clips = wide()
    return lane().side === "audio" ? laneOverlaps(clips) : [...laneOverlaps(clips), ...laneTransitions(clips, scaleOf)]
  })
  const bodyH = () => timeline.layout.clipH(lane()) - 3

  return (
    <>
      <For each={slots()}>
        {({ item }) => (
          <ClipView
            timeline={timeline}
            clip={item}
            lane={lane().id}
            bodyH={bodyH()}
            covered={coveredTail(wide(), item())}
          />
        )}
      </For>
      <Show when={thin().length > 0}>
        <ThinClips timeline={timeline} clips={thin()} />
      </Show>
      <For each={hatches()}>
        {(hatch) => <HatchView timeline={timeline} hatch={hatch} hasLabel={bodyH() >= LABELLED_H} />}
      </For>
      <GhostClips timeline={timeline} side={lane().side} lane={lane().n} />
    </>
  )
}

const isSame = (a: readonly Clip[], b: readonly Clip[]) => a.length === b.length && a.every((clip, i) => clip === b[i])

function HatchView(props: { timeline: Timeline; hatch: Hatch; hasLabel: boolean }) {
  const { timeline } = props
  const { start, end, label, clips } = props.hatch
  const isWide = () => (end - start) * timeline.viewport.zoom() > MIN_LABEL_W
  /** A drag can have taken one of its clips away. */
  const isThere = () =>
    clips.every((clip) => {
      const [start, end] = timeline.lanes.spanOf(clip)
      return start === clip.start && end === clip.end
    })
  return (
    <Show when={isThere()}>
      <div class={styles.hatch} style={placeOf(timeline.viewport, start, end)}>
        <Show when={props.hasLabel && label && isWide()}>{label}</Show>
      </div>
    </Show>
  )
}
