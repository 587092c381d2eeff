// Effect Controls while it is shown: its clip, and the lane beside the list that spans exactly the clip's time.

import { type Accessor, createMemo, createSignal } from "solid-js"
import type { At } from "../../lanes/keyframes/param-edits"
import { effectSplit } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { LANE_MARGIN, listWidth } from "./lane/lane-widths"
import { clipToShow, type ShownClip, shownClip } from "./shown-clip"

export interface EffectControls {
  project: EditorProject
  shown: Accessor<ShownClip | undefined>
  /** The playhead on the clock of the clip's keyframes. */
  at: Accessor<At>
  /** In pixels, as all sizes here. */
  width: Accessor<number>
  setWidth(width: number): void
  listWidth: Accessor<number>
  laneWidth: Accessor<number>
  /** Where on the lane a second of the clip's source is: 0 is its left end, 1 its right end. */
  shareOf(local: number): number
  /** The second of the clip's source at a place of the lane. */
  localOf(share: number): number
}

export function createEffectControls(project: EditorProject): EffectControls {
  // Of a cut clip it is the part that plays, which is looked up with each frame and seldom another one.
  const clip = createMemo(() => clipToShow(project))
  const shown = createMemo(() => shownClip(project, clip()))
  const [width, setWidth] = createSignal(0)
  const list = createMemo(() => listWidth(effectSplit(), width()))
  /** The seconds of the clip's source at the two ends of the lane. They seldom change, and all keyframes go by them. */
  const ends = createMemo(
    (): readonly [from: number, to: number] => {
      const now = shown()
      if (!now) return [0, 0]
      const [start, end] = now.span
      return [project.picture.localTime(now.clip, start), project.picture.localTime(now.clip, end)]
    },
    undefined,
    { equals: (a, b) => a[0] === b[0] && a[1] === b[1] },
  )
  return {
    project,
    shown,
    at: createMemo(() => {
      const now = shown()
      return now ? project.picture.playheadOn(now.clip) : { local: 0, tolerance: 0 }
    }),
    width,
    setWidth,
    listWidth: list,
    laneWidth: createMemo(() => Math.max(1, width() - list() - LANE_MARGIN)),
    shareOf(local) {
      const [from, to] = ends()
      return (local - from) / Math.max(1e-9, to - from)
    },
    localOf(share) {
      const [from, to] = ends()
      return from + share * (to - from)
    },
  }
}
