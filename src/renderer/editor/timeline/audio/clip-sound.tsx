/*
 * Draws a clip's loudness over its body and turns presses on it into edits. The `drawn` memo
 * gathers the node, its size, its fades and the mapping from pixels to source seconds, and the
 * line, the keys and the handles are all placed from that one snapshot. Presses go to the drag
 * functions, which report back through two signals: `level` feeds the readout, and `fading` is
 * merged into the snapshot, so that a fade shows at its new length during the drag. Both are null
 * when nothing is being dragged.
 */
import { type Accessor, createMemo, createSignal, For, Show, untrack } from "solid-js"
import { type GainFade, gainFades } from "../../../../runtime/animation/gain"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { keyTexts, keyTime } from "../../lanes/keyframes/key-edits"
import { dbText } from "../../lanes/mix/fader"
import { adjustsVolume } from "../../lanes/tools"
import type { Clip } from "../../lanes/tracks"
import { hasMod, laneX } from "../gestures/pointer"
import { laneHas } from "../heads/lane-actions"
import type { Timeline } from "../timeline"
import { usedTool } from "../tools/used-tool"
import { mediaSpeed } from "../view/media-speed"
import styles from "./clip-sound.module.css"
import { type DrawnFade, dragFade } from "./drag-fade"
import { addVolumeKey, dragVolumeKey, pressVolumeLine, removeVolumeKey, type SoundDrag } from "./drag-volume"
import { fadeAt, HANDLE, handleAt, hasFadeHandles } from "./fade-handles"
import { LevelCurve } from "./level-curve"
import { type DrawnClip, hasLevelLine, isLevel, lineY, volumeTrack } from "./volume-line"

interface ClipSoundProps {
  timeline: Timeline
  clip: Accessor<Clip>
  lane: string
  start: number
  end: number
  bodyH: number
}

const PHASES = ["in", "out"] as const

/** How loud a clip plays: a line that is dragged, its keyframes, and a handle at each end that fades the sound. */
export function ClipSound(props: ClipSoundProps) {
  const { timeline, clip } = props
  const { project } = timeline
  /** What a drag has come to. */
  const [level, setLevel] = createSignal<number | null>(null)
  /** A fade that is being drawn, which the element doesn't have yet. */
  const [fading, setFading] = createSignal<DrawnFade | null>(null)
  const drag: SoundDrag = { timeline, clip, setLevel }

  // Moving a clip changes both of its ends, and their difference can then vary in the last digits.
  // Rounded, it stays equal, and the memo doesn't wake what depends on it.
  const length = createMemo(() => round(props.end - props.start, 6))
  /** While somebody zooms, what was drawn is stretched. */
  const drawn = createMemo<DrawnClip>((last) => (last && timeline.viewport.isZooming() ? last : drawnClip(length())))
  const keys = () => {
    const { node, width } = drawn()
    // Key times are seconds of the source, so they are turned into scene time before they become a
    // place in the clip. A key without a scene time lands at -Infinity and drops out. Others may
    // lie up to 6 pixels outside: at a width of 100, from -6 to 106. The height is that of the
    // line, fades included, and not of the key's value alone.
    return (volumeTrack(node)?.childrenOf("keyframe") ?? []).flatMap((key) => {
      const time = project.picture.sceneTimeOfLocal(node, keyTime(key))
      const x = time === undefined ? -Infinity : ((time - props.start) / length()) * width
      return x >= -6 && x <= width + 6 ? [{ key, x, y: lineY(drawn(), x) }] : []
    })
  }
  /** Places go by the clip's own width, so that they stay right when it is zoomed. */
  const across = (x: number) => `${(x / drawn().width) * 100}%`
  const isIdle = () => !adjustsVolume(usedTool(project.tools))
  // This takes away the fade handles only. The line and the keys stay, and their handlers check
  // the lock themselves.
  const isLocked = () => laneHas(timeline.project.view, { id: props.lane }, "locked")

  function drawnClip(length: number): DrawnClip {
    const { node } = clip()
    // The spans are read untracked below, so the memo doesn't wake through them. This call is what
    // ties it to the clip and its keys.
    followLevel(timeline, node)
    const zoom = timeline.viewport.zoom()
    const span = untrack(() => project.picture.spans()?.get(node))
    const speed = span ? mediaSpeed(span, length) : 1
    const fades = gainFades(node, { rate: speed, duration: length })
    return {
      node,
      bodyH: props.bodyH,
      width: length * zoom,
      zoom,
      fades: fading() ? withFade(fades, fading()!, length) : fades,
      // With a source that starts at 4, a speed of 2 and a zoom of 10, x = 50 is 5 seconds into
      // the clip and gives 4 + 5 * 2 = 14.
      localAt: (x) => (span?.sourceIn ?? 0) + (x / zoom) * speed,
    }
  }

  // `on:` puts a listener on the element itself instead of using Solid's delegation at the
  // document, so stopPropagation in the drag functions keeps a press from listeners on the
  // elements around it.
  return (
    <div
      class={styles.sound}
      data-idle={isIdle() ? "" : undefined}
      data-automation={laneHas(timeline.project.view, { id: props.lane }, "automation") ? "" : undefined}
    >
      <Show when={hasLevelLine(props.bodyH)}>
        <Show
          when={isLevel(drawn())}
          fallback={<LevelCurve viewport={timeline.viewport} clip={drawn()} start={props.start} onPress={pressLine} />}
        >
          <i class={styles.line} style={{ top: `${Math.round(lineY(drawn(), 0))}px` }} on:pointerdown={pressLine} />
        </Show>
      </Show>
      <For each={keys()}>
        {({ key, x, y }) => (
          <i
            class={styles.key}
            data-selected={project.selection.isSelected(key.source) ? "" : undefined}
            data-tip={`${dbText(Number(key.props.value))} at ${keyTexts(key).time}`}
            style={{ left: across(x), top: `${y}px` }}
            on:pointerdown={(event) => dragVolumeKey(drag, event, key)}
            on:contextmenu={(event) => removeVolumeKey(drag, event, key)}
          />
        )}
      </For>
      <Show when={!isLocked() && hasFadeHandles(drawn())}>
        <For each={PHASES}>
          {(phase) => {
            const at = () => handleAt(drawn(), phase)
            // The handle's middle goes by percent and its size by pixels, so it moves with a
            // stretched clip without growing. For a left of 26 in a width of 100 that is 30% less
            // 4px.
            return (
              <i
                class={styles.handle}
                data-on={fadeAt(drawn(), phase) ? "" : undefined}
                data-tip={phase === "in" ? "Drag to fade in" : "Drag to fade out"}
                style={{
                  left: `calc(${across(at().left + HANDLE / 2)} - ${HANDLE / 2}px)`,
                  top: `${at().top}px`,
                  width: `${HANDLE}px`,
                  height: `${HANDLE}px`,
                }}
                on:pointerdown={(event) =>
                  dragFade(timeline, event, clip(), { phase, seconds: fadeAt(drawn(), phase)?.seconds ?? 0 }, setFading)
                }
              />
            )
          }}
        </For>
      </Show>
      <Show when={level() !== null}>
        <output class={styles.level}>{dbText(level()!)}</output>
      </Show>
    </div>
  )

  function pressLine(event: PointerEvent): void {
    const local = drawn().localAt(laneX(timeline, event) - timeline.viewport.x(props.start))
    const lane = timeline.lanes
      .tracks()
      [clip().side === "video" ? "video" : "audio"].find(({ id }) => id === props.lane)
    // Without a matching lane a plain press does nothing here and goes on to the elements around.
    if (hasMod(event) || usedTool(project.tools) === "pen") addVolumeKey(drag, event, local)
    else if (lane) pressVolumeLine(drag, event, local, lane)
  }
}

/** The fades with one of them as long as it is drawn. */
function withFade(fades: readonly GainFade[], { phase, seconds }: DrawnFade, length: number): GainFade[] {
  // A fade out keeps its end and a fade in keeps its start. One that ran from 6 to 10 and is drawn
  // 3 seconds long starts at 7. If there was none, a fade out ends with the clip and a fade in
  // starts at 0.
  const isOut = phase === "out"
  const before = fades.find((fade) => fade.isOut === isOut)
  const others = fades.filter((fade) => fade !== before)
  if (seconds === 0) return others
  const end = before ? before.start + before.seconds : length
  return [...others, { isOut, seconds, start: isOut ? end - seconds : (before?.start ?? 0) }]
}

/** Wakes the reader when the clip's level changes, at any of its keys. */
function followLevel({ project, lanes }: Timeline, node: SceneNode): void {
  lanes.followClip({ node, owner: node })
  // Animations count as well as keyframe tracks, because the snapshot that this keeps fresh holds
  // the fades too. Keys are followed one by one, so that a change of a single value is noticed.
  for (const child of node.children) {
    if (child.tag !== "keyframeTrack" && child.tag !== "animation") continue
    project.picture.follow(child)
    for (const key of child.children) project.picture.follow(key)
  }
}
