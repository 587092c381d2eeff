// Effect Controls while it is shown: its clip, and the lane beside the list that spans exactly the clip's time.

import { type Accessor, createMemo, createSignal } from "solid-js"
import { playheadOn } from "../../actions/selection/clip-at-work"
import type { At } from "../../lanes/keyframes/param-edits"
import { effectSplit } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { LANE_MARGIN, listWidth } from "./lane/lane-widths"
import { type ShownClip, shownClip } from "./shown-clip"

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
  shareOf(local: number): number | undefined
  /** The second of the clip's source at a place of the lane. */
  localOf(share: number): number
}

export function createEffectControls(project: EditorProject): EffectControls {
  const shown = createMemo(() => shownClip(project))
  const [width, setWidth] = createSignal(0)
  const list = createMemo(() => listWidth(effectSplit(), width()))
  return {
    project,
    shown,
    at: createMemo(() => {
      const now = shown()
      return now ? playheadOn(project, now.clip) : { local: 0, tolerance: 0 }
    }),
    width,
    setWidth,
    listWidth: list,
    laneWidth: createMemo(() => Math.max(1, width() - list() - LANE_MARGIN)),
    shareOf(local) {
      const now = shown()
      const time = now && project.sceneTimeOfLocal(now.clip, local)
      return time === undefined ? undefined : (time - now!.span[0]) / lengthOf(now!)
    },
    localOf(share) {
      const now = shown()
      return now ? project.localTime(now.clip, now.span[0] + share * lengthOf(now)) : 0
    },
  }
}

const lengthOf = ({ span: [start, end] }: ShownClip) => Math.max(1e-9, end - start)
