import { type Accessor, For, Show } from "solid-js"
import { pickedOf } from "../../actions/cutting/picked"
import { acrossLane } from "../../cuts/clips/neighbours"
import type { Edge } from "../../cuts/clips/timed"
import type { Clip, Lane } from "../../lanes/tracks"
import { placeOf } from "../clips/place"
import type { Timeline } from "../timeline"
import { usedTool } from "../tools/used-tool"
import { BRACKET_ARM, BRACKET_W } from "../view/sizes"
import styles from "./lane-marks.module.css"

/** Over the clips of a lane: the gap and the edit points that are picked, and what a press would take hold of. */
export function LaneMarks(props: { timeline: Timeline; lane: Accessor<Lane> }) {
  const { timeline, lane } = props
  const { project } = timeline
  const gap = () => {
    const picked = pickedOf(project).gap()
    return picked?.lane === lane().id ? picked : undefined
  }
  const aimed = () => {
    const clip = timeline.marks.aimed()
    return clip && lane().clips.includes(clip) ? clip : undefined
  }
  const points = () => {
    const picked = pickedOf(project).editPoints()
    if (picked.length === 0) return []
    return picked.flatMap(({ source, edge, kind }) => {
      const clip = lane().clips.find(({ node }) => node.source === source)
      return clip ? { clip, edge, kind: kind as string } : []
    })
  }
  const hover = () => {
    const at = timeline.marks.hover()
    return at?.lane === lane().id && at.tool === usedTool(project.tools) ? at : undefined
  }
  const razor = () => hover()?.time
  const grabbed = () => {
    const { clip, edge, kind } = hover() ?? {}
    return clip && edge && kind ? { clip, edge, kind } : undefined
  }

  return (
    <>
      <Show when={gap()}>
        {(picked) => <div class={styles.gap} style={placeOf(timeline.viewport, picked().start, picked().end)} />}
      </Show>
      <Show when={aimed()}>
        {(clip) => <div class={styles.aimed} style={placeOf(timeline.viewport, clip().start, clip().end)} />}
      </Show>
      <For each={points()}>{(point) => <Brackets timeline={timeline} lane={lane()} {...point} />}</For>
      <Show when={razor() !== undefined}>
        <div class={styles.razor} style={{ left: `${timeline.viewport.onStrip(razor()!)}%` }} />
      </Show>
      <Show when={grabbed()} keyed>
        {(point) => <Brackets timeline={timeline} lane={lane()} {...point} isFaint />}
      </Show>
    </>
  )
}

interface Point {
  clip: Clip
  edge: Edge
  kind: string
}

/** A roll marks both sides of its cut. */
function Brackets(props: Point & { timeline: Timeline; lane: Lane; isFaint?: boolean }) {
  const { timeline } = props
  const time = () => timeline.lanes.spanOf(props.clip)[props.edge === "in" ? 0 : 1]
  const sides = (): Edge[] => {
    const isBoth = props.kind === "roll" && acrossLane(props.lane.clips, props.clip, props.edge)
    return isBoth ? ["in", "out"] : [props.edge]
  }
  return (
    <For each={sides()}>
      {(side) => (
        <div
          class={styles.bracket}
          data-side={side}
          data-ripple={props.kind === "ripple" ? "" : undefined}
          data-faint={props.isFaint ? "" : undefined}
          style={{
            left: `calc(${timeline.viewport.onStrip(time())}% - ${side === "out" ? BRACKET_W + BRACKET_ARM : 0}px)`,
          }}
        />
      )}
    </For>
  )
}
