/*
 * Draws one clip as a positioned box with its media, name strip, badges and sound controls. Two
 * memos carry most of it: `span` says where the clip lies, and `look` gathers what its props and
 * file say. Zooming and scrolling therefore don't need `look` again, and selection is read apart
 * from it, in `fill`. What fits is decided by `widest`, the largest width limit that the clip
 * exceeds. Sound controls appear for media on the audio side and get the clip as an accessor, so
 * that their handlers read the current one.
 */
import { type Accessor, createMemo, Show, untrack } from "solid-js"
import { displayName } from "../../elements/names"
import { type Clip, renameKey } from "../../lanes/tracks"
import { ClipSound } from "../audio/clip-sound"
import { offsetText } from "../gestures/texts"
import { ClipMedia } from "../media/clip-media"
import { display } from "../state/display"
import type { Timeline } from "../timeline"
import { clipFill, fxOf, isDisabled, isSelected, lightened, mediaEnds, speedLabel } from "./clip-look"
import styles from "./clip-view.module.css"
import { DuplicateStripes } from "./duplicate-stripes"
import { placeOf } from "./place"
import { RenameField } from "./rename-field"

/** Narrower clips leave these out. */
const MIN_CORNER_W = 12
const MIN_NAME_W = 24
const MIN_CHANNEL_W = 30
const MIN_FX_W = 40
const MIN_BADGE_W = 90
/**
 * The order must stay descending, because the search below takes the first limit that the width
 * exceeds.
 */
const WIDTHS = [MIN_BADGE_W, MIN_FX_W, MIN_CHANNEL_W, MIN_NAME_W, MIN_CORNER_W]

/** A name rides along a clip that is scrolled off until so much of the clip is left. */
const STICKY_ROOM = 40

interface ClipViewProps {
  timeline: Timeline
  clip: Accessor<Clip>
  lane: string
  /** The height of the clip's own body. */
  bodyH: number
  /** Seconds of its tail that the next clip paints over. */
  covered: number
}

/** One element on one lane. It wakes for that element alone. */
export function ClipView(props: ClipViewProps) {
  const { timeline, clip } = props
  const { project } = timeline
  const span = createMemo(() => timeline.lanes.spanOf(clip()), undefined, {
    // Compares the two times and not the array, so a new pair with the same values wakes nothing.
    equals: (a, b) => a[0] === b[0] && a[1] === b[1],
  })
  const width = () => (span()[1] - span()[0]) * timeline.viewport.zoom()
  // A clip of 50 pixels gives 40, which allows the name, the channel and fx but no badge. One of
  // exactly 40 gives 30, and 12 or less gives 0. The value changes only when a limit is crossed,
  // so most zoom steps leave the parts below alone.
  const widest = createMemo(() => WIDTHS.find((least) => width() > least) ?? 0)
  const look = createMemo(() => lookOf(timeline, clip()))
  const fill = () => clipFill(look().tag, look().isDisabled, isSelected(project.selection, clip()))
  // In a clip of 100 pixels with 30 scrolled off the name starts at 30; with 80 off it stops at
  // 60, which leaves STICKY_ROOM. Clips narrower than that room keep it at 0. With nothing hidden
  // the width isn't even read.
  const nameLeft = createMemo(() => {
    const hidden = timeline.viewport.hiddenBefore(span()[0])
    return hidden === 0 ? 0 : Math.max(0, Math.min(hidden, width() - STICKY_ROOM))
  })
  const late = () => timeline.notes.lateness(clip().node)
  const isRenaming = () => timeline.marks.renaming() === renameKey(clip())
  const tip = () => {
    const { name, error } = look()
    const times = span().map((time) => time.toFixed(2))
    return `${name}  ${times.join("-")}s${error ? `\n${error}` : ""}`
  }

  // Offline media gets no inline background or edge, which leaves both to the stylesheet. The
  // corner marks go when their end can't be seen: the head once the name rides along, the tail
  // once the next clip covers it. The strip gives up the covered share, so 1 second of 5 takes 20%
  // off its right.
  return (
    <div
      class={styles.clip}
      data-selected={isSelected(project.selection, clip()) ? "" : undefined}
      data-disabled={look().isDisabled ? "" : undefined}
      data-offline={look().error ? "" : undefined}
      data-head={look().ends.head && widest() >= MIN_CORNER_W && nameLeft() === 0 ? "" : undefined}
      data-tail={look().ends.tail && widest() >= MIN_CORNER_W && props.covered === 0 ? "" : undefined}
      data-tip={tip()}
      style={{
        ...placeOf(timeline.viewport, ...span()),
        background: look().error ? undefined : fill(),
        "--edge": look().error ? undefined : lightened(fill(), 0.15),
      }}
    >
      <Show when={look().isMedia}>
        <ClipMedia
          timeline={timeline}
          clip={clip()}
          start={span()[0]}
          end={span()[1]}
          bodyH={props.bodyH}
          disabled={look().isDisabled}
        />
      </Show>
      <Show when={!isRenaming()} fallback={<RenameField timeline={timeline} node={clip().node} left={nameLeft()} />}>
        <div
          class={styles.strip}
          style={{
            left: nameLeft() > 0 ? `${nameLeft()}px` : "0",
            right: props.covered > 0 ? `${(props.covered / (span()[1] - span()[0])) * 100}%` : "0",
          }}
        >
          <Show when={widest() >= MIN_NAME_W}>
            <span class={styles.name}>{look().label}</span>
          </Show>
          <Show when={late() !== undefined && widest() >= MIN_BADGE_W}>
            <span class={styles.badge}>{offsetText(timeline.project.picture, late()!)}</span>
          </Show>
          <Show when={look().error && widest() >= MIN_BADGE_W}>
            <span class={styles.badge}>Media Offline</span>
          </Show>
          <Show when={widest() >= MIN_FX_W && look().fx}>{(fx) => <span class={styles[fx()]}>fx</span>}</Show>
        </div>
      </Show>
      <Show when={timeline.notes.duplicatesOf(clip().node) && clip().side === "video"}>
        <DuplicateStripes timeline={timeline} clip={clip()} start={span()[0]} />
      </Show>
      <Show when={look().isHeard}>
        <ClipSound
          timeline={timeline}
          clip={clip}
          lane={props.lane}
          start={span()[0]}
          end={span()[1]}
          bodyH={props.bodyH}
        />
        <Show when={widest() >= MIN_CHANNEL_W && display("waveforms")}>
          <span class={styles.channel}>1</span>
        </Show>
      </Show>
    </div>
  )
}

const PLAYS_FILE = new Set(["video", "audio", "image"])

/** What the clip's own props and its file say of it. */
function lookOf({ project, lanes }: Timeline, clip: Clip) {
  const { node, side } = clip
  lanes.followClip(clip)
  const { tag } = node
  // Untracked, so that a change of the spans alone doesn't rebuild the look; followClip above is
  // what wakes it for this clip.
  const span = untrack(() => project.picture.spans()?.get(node))
  const isMedia = PLAYS_FILE.has(tag)
  const info = isMedia ? lanes.mediaOf(node) : undefined
  const isSound = side === "audio"
  // Captions show their name whatever the display settings say.
  const isNamed = side === "caption" || display(isSound ? "audioNames" : "videoNames")
  const name = displayName(node)
  // An image has no end of its media to run into, so it gets no corner marks.
  const hasEnds = span && (tag === "video" || tag === "audio")
  // At half speed the label reads "Intro [50%]", or just "[50%]" with names switched off. A
  // missing or zero rate counts as 1 and adds nothing. The tip uses `name`, so it shows the name
  // in either case.
  return {
    tag,
    name,
    label: [isNamed ? name : "", speedLabel(span?.rate || 1)].filter(Boolean).join(" "),
    isDisabled: isDisabled(clip),
    isHeard: isSound && isMedia,
    isMedia: isMedia && display(isSound ? "waveforms" : "thumbnails"),
    error: isMedia ? info?.error : undefined,
    fx: fxOf(node, side),
    ends: hasEnds ? mediaEnds(span, info?.duration, lanes.fps()) : { head: false, tail: false },
  }
}
