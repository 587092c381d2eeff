import { createMemo, For } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { animationName, effectName } from "../../elements/effects/effect-types"
import { displayName } from "../../elements/names"
import { titleOf } from "../../elements/words"
import { keyTexts, keyTime, planKeyToggle } from "../../lanes/keyframes/key-edits"
import { type KeyRow, neighbourKey } from "../../lanes/keyframes/key-rows"
import { Icon, type IconName } from "../../ui/icon"
import { placeOf } from "../clips/place"
import type { Timeline } from "../timeline"
import { dragKey } from "./drag-key"
import styles from "./key-row.module.css"

/** The keyframes of one animated prop, below the lane of their clip. */
export function KeyRowView(props: { timeline: Timeline; row: KeyRow }) {
  const { timeline, row } = props
  const { project } = timeline
  const { clip, track } = row
  const property = String(track.props.property ?? "")
  const keys = createMemo(() => {
    project.picture.follow(track)
    return track.childrenOf("keyframe")
  })
  const sceneTime = (key: SceneNode) => project.picture.sceneTimeOfLocal(clip.node, keyTime(key))

  function go(step: 1 | -1): void {
    const times = keys().flatMap((key) => sceneTime(key) ?? [])
    const time = neighbourKey(times, project.playhead.time(), step)
    if (time !== undefined) project.playback.setTime(time)
  }

  function toggle(): void {
    const holder = track.parent ?? clip.node
    const plan = planKeyToggle({
      isLocked: timeline.lanes.isLocked(clip.node),
      track: track.source,
      keys: keys().map((key) => ({ source: key.source, time: keyTime(key) })),
      local: round(project.picture.localTime(clip.node)),
      tolerance: 0.5 / project.picture.fps(),
      value: project.edits.liveProps(holder)[property],
    })
    if (plan) void project.edits.write(plan.edits, undefined, plan.label)
  }

  return (
    <div class={styles.row}>
      <div class={styles.head}>
        <span class={styles.name}>{`${holderName(clip.node, track)}${property} · ${displayName(clip.node)}`}</span>
        <Step icon="chevronLeft" title="Previous keyframe" press={() => go(-1)} />
        <Step icon="diamond" title="Add or remove a keyframe at the playhead" press={toggle} />
        <Step icon="chevronRight" title="Next keyframe" press={() => go(1)} />
      </div>
      <div class={styles.lane}>
        <div class={styles.strip} style={timeline.viewport.strip()}>
          <div class={styles.extent} style={placeOf(timeline.viewport, ...timeline.lanes.spanOf(clip))} />
          <For each={keys()}>
            {(key) => {
              const left = () => {
                project.picture.follow(key)
                timeline.lanes.followClip(clip)
                const time = sceneTime(key)
                return time === undefined ? undefined : timeline.viewport.onStrip(time)
              }
              return (
                <i
                  class={styles.key}
                  hidden={left() === undefined}
                  data-selected={project.selection.isSelected(key.source) ? "" : undefined}
                  data-tip={describe(property, key)}
                  style={{ left: `${left() ?? 0}%` }}
                  on:pointerdown={(event) => dragKey(timeline, event, clip, key)}
                />
              )
            }}
          </For>
        </div>
      </div>
    </div>
  )
}

function Step(props: { icon: IconName; title: string; press: () => void }) {
  return (
    <button type="button" aria-label={props.title} data-tip={props.title} onClick={() => props.press()}>
      <Icon name={props.icon} size={11} />
    </button>
  )
}

/** An effect's keyframes name it. */
function holderName(clip: SceneNode, { parent }: SceneNode): string {
  if (!parent || parent === clip || parent.tag === clip.tag) return ""
  if (parent.tag === "effect") return `${effectName(parent.props.type)} `
  return `${parent.tag === "animation" ? animationName(parent.props.type) : titleOf(parent.tag)} `
}

function describe(property: string, key: SceneNode): string {
  const { easing } = key.props
  const curve = typeof easing === "string" ? ` (${easing})` : ""
  const { time, value } = keyTexts(key)
  return `${property} = ${value} at ${time}${curve}`
}
