// A video with sound is one element. Unlinking makes it a muted video with an `<audio>` beside it that plays just what
// the video played; linking the two makes them one element again.

import { CutPart, cutParts, isCut, type Props, type SceneNode } from "../../../../runtime/scene/node"
import type { Span } from "../../../../runtime/timing/spans"
import { round } from "../../../../shared/numbers"
import { addressOf, fileOf, idOf, pendingAddress } from "../../../../shared/source/address"
import type { Address, Edit, SetEdit } from "../../../../shared/source/edits"
import { newId } from "../../../../shared/source/element-id"
import { writtenTime } from "../../../../shared/time"
import { keyOf, type LaneHints, type Tracks } from "../../lanes/tracks"
import { captionsOf } from "../clips/captions-of"
import { near } from "../clips/timed"

export interface UnlinkOptions {
  /** How far one side moves away, in seconds of the parent's clock. */
  soundBy?: number
  pictureBy?: number
  /** The id of the new `<audio>`, which has to be named before it is there. */
  id: string
}

/** All that says what a clip plays and how it sounds. */
const SOUND_PROPS = [
  "name",
  "src",
  "start",
  "end",
  "sourceIn",
  "sourceOut",
  "keep",
  "playbackRate",
  "volume",
  "pan",
  "syncTo",
  "muted",
  "hidden",
] as const

/** `sound` is the pending address of the new `<audio>`. Of a cut clip all parts unlink: they are one element. */
export function planUnlink(clip: SceneNode, sound: Address, { soundBy = 0, pictureBy = 0, id }: UnlinkOptions): Edit[] {
  const video = wholeClip(clip)
  const { props } = video
  const copied = Object.fromEntries(SOUND_PROPS.flatMap((name) => (props[name] == null ? [] : [[name, props[name]]])))
  return [
    setProps(video, { muted: true, volume: undefined, pan: undefined, ...movedBy(props, pictureBy) }),
    {
      kind: "insert",
      parent: video.parent!.source!,
      after: video.source!,
      tag: "audio",
      props: { ...copied, ...movedBy(props, soundBy), id },
      source: sound,
    },
    ...soundChildren(video).map((source): Edit => ({ kind: "move", source, parent: sound })),
    // They show what is said.
    ...captionsOf(video).map((each) => setProps(each, { follow: id })),
  ]
}

export interface Unlinked {
  edits: Edit[]
  /** The addresses of the new sounds. */
  sounds: Address[]
  /** The lanes to ask for, so that each sound stays on the one that its video had. */
  placed: LaneHints
}

/** Unlinks several videos at once, each cut clip among them as a whole. */
export function planUnlinks(
  clips: readonly SceneNode[],
  { keys, lanes }: Pick<Tracks, "keys" | "lanes">,
  placed: LaneHints = {},
  options: Omit<UnlinkOptions, "id"> = {},
): Unlinked {
  const unlinked: Unlinked = { edits: [], sounds: [], placed }
  for (const video of new Set(clips.map(wholeClip))) {
    const id = newId()
    const sound = addressOf(fileOf(video.source!), id)
    unlinked.edits.push(...planUnlink(video, pendingAddress(), { ...options, id }))
    unlinked.sounds.push(sound)
    const shown = isCut(video) ? cutParts(video) : [video]
    for (const node of shown) {
      const key = keys.get(node) ?? keyOf(node)
      const heard = node instanceof CutPart ? `${sound}~${node.index}` : sound
      unlinked.placed = placeSound(unlinked.placed, key, heard, lanes.audio[key])
    }
  }
  return unlinked
}

function movedBy({ start, end }: Props, by: number): Props {
  if (by === 0) return {}
  const to = writtenTime(end)
  return { start: round((writtenTime(start) ?? 0) + by), ...(to !== undefined && { end: round(to + by) }) }
}

/** Whether the sound still plays what the video shows, so that the two can be one element again. */
export function canMerge(video: SceneNode, audio: SceneNode, spanOf: (node: SceneNode) => Span | undefined): boolean {
  const [picture, sound] = [wholeClip(video), wholeClip(audio)]
  const [a, b] = [spanOf(picture), spanOf(sound)]
  if (picture.tag !== "video" || sound.tag !== "audio" || picture.parent !== sound.parent || !a || !b) return false
  if (picture.props.src !== sound.props.src || !isSameList(picture.props.keep, sound.props.keep)) return false
  return near(a.start, b.start) && near(a.end, b.end) && near(a.sourceIn, b.sourceIn) && near(a.rate, b.rate)
}

const isSameList = (a: unknown, b: unknown) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

/** Everything that makes the sound goes back into the video, and captions that follow the sound follow the video. */
export function planMerge(clip: SceneNode, sound: SceneNode): Edit[] {
  const [video, audio] = [wholeClip(clip), wholeClip(sound)]
  const { muted, volume, pan } = audio.props
  return [
    // What a muted video held of its own was not heard.
    ...soundChildren(video).map((source): Edit => ({ kind: "remove", source })),
    ...soundChildren(audio).map((source): Edit => ({ kind: "move", source, parent: video.source! })),
    setProps(video, { muted, volume, pan }),
    ...captionsOf(audio).map((each) => setProps(each, { follow: idOf(video.source!) })),
    { kind: "remove", source: audio.source! },
  ]
}

export const wholeClip = (node: SceneNode) => (node instanceof CutPart ? node.cut : node)

const setProps = ({ source, keyed }: SceneNode, props: Props): SetEdit => {
  return { kind: "set", source: source!, props, ...(keyed && { keyed }) }
}

/** The fades and the automation of an element's sound. */
function soundChildren({ children }: SceneNode): Address[] {
  return children.flatMap(({ tag, props, source }) => {
    const isTrack = tag === "keyframeTrack" && (props.property === "volume" || props.property === "pan")
    return source !== undefined && (isTrack || (tag === "animation" && props.type === "gain")) ? source : []
  })
}

/** Lanes asked for where the new sound takes over the audio lane of its video. */
export function placeSound(placed: LaneHints = {}, video: string, audio: string, lane: number | undefined): LaneHints {
  if (lane === undefined) return { ...placed }
  const { [video]: _, ...others } = placed.audio ?? {}
  return { ...placed, audio: { ...others, [audio]: lane } }
}
