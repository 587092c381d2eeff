import { type Accessor, createMemo, createSignal, untrack } from "solid-js"
import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { World } from "../../../../runtime/scene/world"
import type { MediaInfo } from "../../../../runtime/timing/media-lookup"
import type { Ctx } from "../../cuts/clips/timed"
import { timedClips } from "../../cuts/clips/timed-clips"
import { deriveTracks } from "../../lanes/derive/derive-tracks"
import { keepClips } from "../../lanes/derive/keep-clips"
import { PastLanes } from "../../lanes/past-lanes"
import { isSwitchedOn } from "../../lanes/state/lane-state"
import { holdsAny, lockedOwners } from "../../lanes/state/locks"
import { type Clip, keyOf, type Lane, type LaneHints, type Tracks } from "../../lanes/tracks"
import type { EditorProject } from "../../project/editor-project"
import { display } from "./display"
import { createLaneHolds, type LaneHold } from "./lane-hold"
import { createSteady } from "./steady"

/** The lanes of the scene on show, and what lies on them. */
export interface SceneLanes {
  tracks: Accessor<Tracks>
  /** None while they are hidden. */
  captionLanes: Accessor<readonly Lane[]>
  /** Wakes the reader when the clip changes, or what it stands in. */
  followClip(clip: Pick<Clip, "node" | "owner">): void
  /** Where a clip lies now, in seconds of the scene: also while a drag moves it and the lanes stand still. */
  spanOf(clip: Clip): readonly [start: number, end: number]
  /** The facts of the node's file, once they are known. Wakes the reader when those of any file change. */
  mediaOf(node: SceneNode): MediaInfo | undefined
  hasAudio(node: SceneNode): boolean
  /** Whether the lock of a lane holds any of them. */
  locked(nodes: readonly SceneNode[]): boolean
  isLocked(node: SceneNode): boolean
  /** Frames a second of the scene on show. */
  fps: Accessor<number>
  /** The scene as planners of edits take it. */
  model(): Ctx
  /** Keeps the lanes as they are while a drag shows what it would do. Another hold ends this one. */
  holdLanes(): LaneHold
  /** Has them show what was just dragged as the scene has it, also before that is on screen. */
  releaseLanes(): void
  isHeld: Accessor<boolean>
  /** Wakes the reader when clips are hidden or muted from a lane's head, which the source says only a bit later. */
  followSwitches(): void
  tellSwitched(): void
  /** So many seconds beside what is in view a drag can bring clips from, while the lanes are held. */
  reach: Accessor<number>
  setReach(seconds: number): void
}

const NO_LANES: Tracks = {
  captions: [],
  video: [],
  audio: [],
  stacks: { video: [], audio: [], caption: [] },
  lanes: { video: {}, audio: {}, caption: {} },
  homes: {},
  keys: new Map(),
}

/** A build that comes while they stand still has elements of its own, and those are what a drag moves from then on. */
function withNodesOf(tracks: Tracks, world: World | undefined): Tracks {
  const [first] = tracks.keys.keys()
  if (!world || !first || first.world === world) return tracks
  const now = (node: SceneNode) => {
    const [next, ...others] = node.source === undefined ? [] : world.allBySource(node.source)
    return next && others.length === 0 ? next : node
  }
  const moved = (lanes: readonly Lane[]) =>
    lanes.map((lane) => ({
      ...lane,
      clips: lane.clips.map((clip) => ({ ...clip, node: now(clip.node), owner: now(clip.owner) })),
    }))
  const { captions, video, audio, keys } = tracks
  return {
    ...tracks,
    captions: moved(captions),
    video: moved(video),
    audio: moved(audio),
    keys: new Map(Array.from(keys, ([owner, key]) => [now(owner), key])),
  }
}

export function createSceneLanes(project: EditorProject): SceneLanes {
  const laneMemory = project.timeline.lanes.memory
  const holds = createLaneHolds(project.build)
  const [followSwitches, setSwitched] = createSignal(undefined, { equals: false })
  const [reach, setReach] = createSignal(0)

  const facts = createSteady(() => {
    project.picture.timing()
    const shown = project.picture.mount()
    return shown && `${shown.world.root.uid} ${shown.media.version}`
  })
  const mediaOf = (node: SceneNode) => {
    const { src } = node.props
    facts()
    return typeof src === "string" ? untrack(project.picture.mount)?.media.info(src) : undefined
  }

  function hasAudio(node: SceneNode): boolean {
    const info = mediaOf(node)
    if (info && (info.error === undefined || info.hasAudio !== undefined)) return info.hasAudio ?? false
    if (node.tag !== "video") return false
    // Before its file is read, and while that is missing, a video is heard where it was. Most of them have sound.
    const { video, audio } = laneMemory.hints()
    const key = keyOf(node)
    return audio?.[key] !== undefined || (info !== undefined && video?.[key] === undefined)
  }

  const placed = createMemo(() => project.view.tracks().placed)
  const past = new PastLanes()

  /** What the lanes were read from. A drag that came to nothing leaves them as they are. */
  let read: readonly unknown[] = []
  const tracks = createMemo((last: Tracks) => {
    const shown = project.picture.scene()
    if (holds.isHeld()) return withNodesOf(last, project.picture.mount()?.world)
    const asked = placed()
    const from = [project.picture.timing(), project.picture.shape(), shown, asked]
    if (from.every((each, i) => each === read[i])) return last
    read = from
    return untrack(() => derive(shown, asked, last))
  }, NO_LANES)

  function derive(shown: SceneNode | undefined, asked: ReturnType<typeof placed>, last: Tracks): Tracks {
    if (!shown || !project.picture.spans()) return NO_LANES
    const { source } = shown
    if (source) project.timeline.lanes.seed(source)
    let isReading = false
    const reader = {
      span(node: SceneNode) {
        // Until it is measured where they belong, synced clips lie upon each other.
        if (node.props.syncTo != null && project.picture.spans()?.get(node)?.pending) isReading = true
        return project.picture.sceneSpan(node)
      },
      hasAudio(node: SceneNode) {
        if (node.tag === "video" && !mediaOf(node)) isReading = true
        return hasAudio(node)
      },
      sureSpan: project.picture.sureSpan,
    }
    const startingFrom = (prev: LaneHints) =>
      deriveTracks(shown, reader, { prev, placed: asked, homes: laneMemory.homes })
    const fresh = startingFrom(laneMemory.hints())
    const derived = laneMemory.isEmpty() ? startingFrom(past.find(fresh, asked)) : fresh
    // What is heard first takes the first lane, so sounds wait until every file can be heard. Pictures wait, too: until
    // their length is known, clips that follow one another seem to lie above each other.
    const { audio = {}, video = {} } = laneMemory.lanes
    laneMemory.remember(isReading ? { ...derived.lanes, audio, video } : derived.lanes)
    if (!isReading) {
      laneMemory.homes = derived.homes
      past.note(derived, asked)
    }
    if (source && !isReading) project.timeline.lanes.keep(source, derived.lanes)
    return keepClips(last, derived)
  }

  const locked = createMemo(() => lockedOwners(tracks(), project.view.tracks()))

  let known: { tracks: Tracks; view: unknown; spans: unknown; ctx: Ctx } | undefined

  function model(): Ctx {
    const view = project.view.tracks()
    const spans = project.picture.spans()
    if (known?.tracks === tracks() && known.view === view && known.spans === spans) return known.ctx
    const clips = timedClips(tracks(), view, { span: (node) => spans?.get(node), media: mediaOf })
    const ctx: Ctx = {
      clips,
      fps: project.picture.fps(),
      synced: (lane) => isSwitchedOn(view, lane, "syncLock") && !isSwitchedOn(view, lane, "locked"),
      targeted: (lane) => isSwitchedOn(view, lane, "target"),
    }
    known = { tracks: tracks(), view, spans, ctx }
    return ctx
  }

  function followClip({ node, owner }: Pick<Clip, "node" | "owner">): void {
    project.picture.follow(node)
    if (owner !== node) project.picture.follow(owner)
    if (node instanceof CutPart) project.picture.follow(node.cut)
  }

  return {
    tracks,
    captionLanes: createMemo(() => (display("captions") ? tracks().captions : [])),
    followClip,
    spanOf(clip) {
      const { node } = clip
      followClip(clip)
      // What another clip times moves without a change of its own.
      if (node.tag === "captions" || node.props.syncTo != null) project.picture.timing()
      return untrack(() => project.picture.sceneSpan(node)) ?? [clip.start, clip.end]
    },
    fps: createSteady(project.picture.fps),
    mediaOf,
    hasAudio,
    locked: (nodes) => holdsAny(locked(), nodes),
    isLocked: (node) => holdsAny(locked(), [node]),
    model() {
      holds.release()
      return untrack(model)
    },
    isHeld: holds.isHeld,
    followSwitches: () => void followSwitches(),
    tellSwitched: () => void setSwitched(undefined),
    reach: () => (holds.isHeld() ? reach() : 0),
    setReach: (seconds) => void setReach(seconds),
    releaseLanes: holds.release,
    holdLanes() {
      setReach(0)
      return holds.begin()
    },
  }
}
