import { type Accessor, createEffect, createMemo, createSignal, on } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { clamp } from "../../../../shared/numbers"
import { type KeyRow, keyRows } from "../../lanes/keyframes/key-rows"
import {
  audioPane,
  captionsH,
  DIVIDER_H,
  laneAt,
  type Pane,
  type Panes,
  panes,
  scrollToLane,
  videoPane,
} from "../../lanes/panes"
import { type HeightPreset, heightThatFits, isHeightPreset, laneHeight } from "../../lanes/state/lane-heights"
import type { Lane } from "../../lanes/tracks"
import type { EditorProject } from "../../project/editor-project"
import { createStored } from "../../ui/stored"
import { windowHeight } from "../../ui/window-size"
import { AROUND_LANES_H, defaultTimelineHeight, KEY_ROW_H, LEAST_H, MONITOR_ROOM } from "../view/sizes"
import type { SceneLanes } from "./scene-lanes"

/** The sides that scroll, each in a pane of its own. */
export type PaneSide = "video" | "audio"

/** How high everything in the timeline is, in pixels. */
export interface LaneLayout {
  height: Accessor<number>
  setHeight(height: number): void
  minimized: Accessor<boolean>
  setMinimized(isMinimized: boolean): void
  /** What lies under the ruler. */
  bodyH: Accessor<number>
  setBodyH(height: number): void
  /** The heights that lanes have until one is given to them: those that were chosen, or that suit the window. */
  heightPreset: Accessor<HeightPreset>
  setHeightPreset(preset: HeightPreset): void

  sizes: Accessor<Panes>
  /** What the video and the audio lanes share. */
  tracksH(): number
  /** The share of the video lanes while the line below them is dragged. */
  setSplit(share: number | null): void
  pane(side: PaneSide): Pane
  setPaneScroll(side: PaneSide, scroll: number): void
  /** Scrolls a lane into view, with its rows of keyframes. */
  showLane(lane: Lane): void
  /** Scrolls the lanes to what has just come in and is selected: it can lie on one that is out of view. */
  showSelected(): Promise<void>
  /** The row of its clips. */
  clipH(lane: Lane): number
  /** With its rows of keyframes. */
  laneH(lane: Lane): number
  keyRows(lane: Lane): KeyRow[]
  openRows(lane: Lane): KeyRow[]
  isOpen(lane: Lane): boolean
  /** The number of the lane at a height of its pane; beyond the last one it is a new one. */
  laneUnder(side: PaneSide, y: number): number
}

const isHeight = (value: unknown): value is number | null =>
  value === null || (typeof value === "number" && Number.isFinite(value) && value > 0)

export function createLaneLayout({ view, picture, edits, selection }: EditorProject, lanes: SceneLanes): LaneLayout {
  const [dragged, setDragged] = createStored<number | null>("pelmor:timeline-height", null, isHeight)
  const [chosenPreset, setHeightPreset] = createStored<HeightPreset | null>("pelmor:lane-height", null, isHeightPreset)
  const [minimized, setMinimized] = createSignal(false)
  const [bodyH, setBodyH] = createSignal(240)
  const [split, setSplit] = createSignal<number | null>(null)
  const scrolled = { video: createSignal(0), audio: createSignal(0) }

  const expanded = createMemo(() => {
    const rows = Object.entries(view.elements()).filter(([, shown]) => shown.expanded === true)
    return new Set(rows.map(([source]) => source))
  })
  const isExpanded = ({ source }: SceneNode) => source !== undefined && expanded().has(source)
  const clipH = ({ side, id }: Lane) => laneHeight(side, view.laneState(id), heightPreset())
  const rowsOf = (lane: Lane) => {
    picture.shape()
    return keyRows(lane)
  }
  const openRows = (lane: Lane) =>
    expanded().size > 0 && lane.clips.some(({ owner }) => isExpanded(owner))
      ? rowsOf(lane).filter(({ clip }) => isExpanded(clip.owner))
      : []
  const laneH = (lane: Lane) => clipH(lane) + openRows(lane).length * KEY_ROW_H

  // Whoever makes the timeline higher wants to see more lanes, not higher ones. Captions shrink none: they make it higher.
  const heightPreset = createMemo(
    () => chosenPreset() ?? heightThatFits(panes(defaultTimelineHeight(windowHeight()) - AROUND_LANES_H, 0).audio),
  )
  const sizes = createMemo(() => panes(bodyH(), lanes.captionLanes().length, split() ?? view.tracks().split))
  const heights = {
    video: createMemo(() => lanes.tracks().video.map(laneH)),
    audio: createMemo(() => lanes.tracks().audio.map(laneH)),
  }
  const laidOut = {
    video: createMemo(() => videoPane(heights.video(), sizes().video, scrolled.video[0]())),
    audio: createMemo(() => audioPane(heights.audio(), sizes().audio, scrolled.audio[0]())),
  }

  // Above the last lane there is room for a new one. It is there to be scrolled to, and never keeps lanes out of view when
  // the timeline gets higher or loses a lane.
  const hidden = createMemo(() => Math.max(0, heights.video().reduce((sum, h) => sum + h, 0) - sizes().video))
  createEffect(
    on(hidden, (hidden) => setPaneScroll("video", Math.min(laidOut.video().scroll, hidden)), { defer: true }),
  )

  function setPaneScroll(side: PaneSide, scroll: number): void {
    scrolled[side][1](clamp(scroll, 0, laidOut[side]().max))
  }

  function showLane({ side, n }: Lane): void {
    if (side === "caption") return
    setPaneScroll(side, scrollToLane(laidOut[side](), n, heights[side]()[n - 1] ?? 0, sizes()[side]))
  }

  return {
    height: createMemo(() => {
      const most = Math.max(LEAST_H, windowHeight() - MONITOR_ROOM)
      const usual = defaultTimelineHeight(windowHeight()) + captionsH(lanes.captionLanes().length)
      return clamp(dragged() ?? usual, LEAST_H, most)
    }),
    setHeight: setDragged,
    minimized,
    setMinimized: (isMinimized) => void setMinimized(isMinimized),
    bodyH,
    setBodyH: (height) => void setBodyH(height),
    heightPreset,
    setHeightPreset,
    sizes,
    tracksH: () => {
      const { captions } = sizes()
      return bodyH() - captions - (captions > 0 ? DIVIDER_H : 0)
    },
    setSplit: (share) => void setSplit(share),
    pane: (side) => laidOut[side](),
    setPaneScroll,
    showLane,
    async showSelected() {
      await edits.caughtUp()
      for (const side of ["video", "audio"] as const) {
        const isSelected = ({ clips }: Lane) => clips.some(({ node }) => selection.isSelected(node.source))
        const lane = lanes.tracks()[side].find(isSelected)
        if (lane) showLane(lane)
      }
    },
    clipH,
    laneH,
    keyRows: rowsOf,
    openRows,
    isOpen: (lane) => openRows(lane).length > 0,
    laneUnder: (side, y) => laneAt(laidOut[side](), heights[side](), y),
  }
}
