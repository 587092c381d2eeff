// What the props of a clip say about its times. They are added up as they are written, and only what comes out is put on a
// frame: rounded one by one, clips that touch would end and start a frame apart.

import { snapToFrame, writtenTime } from "../../shared/time"
import { frameRateOf, playbackRate, type SceneNode, sourceTimeOf } from "../scene/node"

export interface Trim {
  start: number
  end?: number
  sourceIn: number
  sourceOut?: number
  rate: number
}

export function trimOf(node: SceneNode): Trim {
  const { start, end, sourceIn, sourceOut } = node.props
  return {
    start: writtenTime(start) ?? 0,
    end: writtenTime(end),
    sourceIn: writtenTime(sourceIn) ?? 0,
    sourceOut: writtenTime(sourceOut),
    rate: playbackRate(node),
  }
}

/** Where the trim of its source ends a clip. */
export function trimmedEnd({ start, sourceIn, sourceOut, rate }: Trim): number | undefined {
  return sourceOut === undefined ? undefined : start + (sourceOut - sourceIn) / rate
}

/** The time of the frame, in the clip's scene, that a time stands for. */
export const onFrame = (clip: SceneNode, time: number) => snapToFrame(time, frameRateOf(clip))

/** What a node is written to start with of its file. */
export const sourceInOf = (node: SceneNode) => sourceTimeOf(node, "sourceIn") ?? 0

export interface Head {
  start: number
  /** What of its file the clip shows there. */
  sourceIn: number
  /** It lies by its sound, and not on frames. */
  isBetweenFrames?: boolean
}

/** Where the props of a clip let it start. */
export const headOf = (clip: SceneNode): Head => ({
  start: onFrame(clip, trimOf(clip).start),
  sourceIn: sourceInOf(clip),
})
