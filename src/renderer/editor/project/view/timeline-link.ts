import { type Accessor, createSignal, untrack } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { unnumbered } from "../../../../shared/source/address"
import type { Ctx } from "../../cuts/clips/timed"
import { KeptLanes } from "../../lanes/kept-lanes"
import { LaneMemory } from "../../lanes/lane-memory"
import { type Lane, type LaneHints, SIDES, type Tracks } from "../../lanes/tracks"
import type { Main } from "../main"
import type { ViewState } from "./view-state"

/** What an open project asks of the timeline that shows it. */
export interface TimelineView {
  tracks: Accessor<Tracks>
  /** None while they are hidden. */
  captionLanes: Accessor<readonly Lane[]>
  /** The scene as planners of edits take it. */
  model(): Ctx
  /** Stops fitting the scene to the timeline's width. */
  holdView(): void
  /** Scrolls a time into view. */
  reveal(time: number): void
  /** Scrolls the lanes to what has just come in and is selected: it can lie on one that is out of view. */
  showSelected(): Promise<void>
  /** Whether the lock of a lane holds the node. */
  isLocked(node: SceneNode): boolean
  /** Whether the node's file has sound, as far as that is known. */
  hasAudio(node: SceneNode): boolean
  /** A scene that is put into another one stays one clip. */
  nests(): boolean
}

/** The open project's end of the timeline. Without one nothing is locked and everything is targeted. */
export interface TimelineLink {
  /** None while its panel doesn't stand. */
  view: Accessor<TimelineView | null>
  setView(view: TimelineView | null): void
  /** The lanes of the scene on show, or those that it had as the timeline was last seen. */
  tracks(): Tracks | undefined
  audioLanes: Accessor<readonly Lane[]>
  isLocked(node: SceneNode): boolean
  reveal(time: number): void
  lanes: KeptLaneMemory
}

/** On which lanes the clips of each scene lie, from one build to the next and from one day to another. */
interface KeptLaneMemory {
  memory: LaneMemory
  /** Starts a scene that comes on show from the lanes that it had when it was last open. */
  seed(scene: string): void
  /** Writes a scene's lanes down once they have settled. */
  keep(scene: string, lanes: LaneHints): void
  /** The new half of a cut is to stay on the lanes of its clip. */
  hold(clip: string, copy: string): void
}

const NO_LANES: readonly Lane[] = []

export function createTimelineLink(id: string, main: Main, { elements }: Pick<ViewState, "elements">) {
  const [view, setView] = createSignal<TimelineView | null>(null)
  const laneMemory = new LaneMemory()
  const kept = new KeptLanes()
  const left = new Map<string, LaneHints>()
  let open: string | undefined
  let seen: Tracks | undefined
  const audioLanes = () => view()?.tracks().audio ?? NO_LANES

  let mapped = NO_LANES
  let laneIds = new Map<number, string>()

  return {
    view,
    setView(shown: TimelineView | null): void {
      seen = untrack(() => view()?.tracks()) ?? seen
      setView(shown)
    },
    tracks: () => view()?.tracks() ?? seen,
    audioLanes,
    isLocked: (node: SceneNode) => view()?.isLocked(node) ?? false,
    reveal: (time: number) => view()?.reveal(time),

    /** The audio lane that a clip is heard on; empty while it lies on none. Asked for every clip of every frame. */
    laneOf({ uid }: SceneNode): string {
      const lanes = audioLanes()
      if (lanes !== mapped) {
        laneIds = new Map(lanes.flatMap(({ id, clips }) => clips.map(({ node }) => [node.uid, id] as const)))
        mapped = lanes
      }
      return laneIds.get(uid) ?? ""
    },

    lanes: {
      memory: laneMemory,
      seed(scene: string): void {
        if (scene === open) return
        if (open !== undefined) left.set(open, laneMemory.lanes)
        open = scene
        const lanes = left.get(scene) ?? elements()[scene]?.laneMemory
        if (lanes && typeof lanes === "object") laneMemory.seed(lanes)
      },
      keep(scene: string, lanes: LaneHints): void {
        kept.keep(scene, lanes, (settled) => {
          main.invoke("project:view-set", id, scene, { laneMemory: settled }).catch(() => {})
        })
      },
      hold(clip: string, copy: string): void {
        const lanes: LaneHints | undefined = view()?.tracks().lanes
        for (const side of SIDES) {
          const lane = lanes?.[side]?.[unnumbered(clip)]
          if (lane !== undefined) laneMemory.expect(side, copy, lane)
        }
      },
    },
  }
}
