import type { Range } from "../../cuts/clips/timed"
import type { EditorProject } from "../../project/editor-project"

/**
 * Where something new starts that is put at a time: on a frame of the scene, or at the cut that lies within it. A scene
 * that follows its footage can change its rate with a new clip, and its cuts then lie between frames.
 */
export function frameOrCut({ timeline, picture }: EditorProject, time: number): number {
  const clips = timeline.view()?.model().clips ?? []
  return cutWithin(clips, time, 0.5 / picture.fps()) ?? picture.snap(time)
}

/** The start or end of a clip that is nearest to a time, and no further away than this. */
export function cutWithin(clips: readonly Range[], time: number, away: number): number | undefined {
  let nearest: number | undefined
  for (const cut of clips.flatMap(({ start, end }) => [start, end])) {
    if (Math.abs(cut - time) <= Math.min(away, Math.abs((nearest ?? Number.POSITIVE_INFINITY) - time))) nearest = cut
  }
  return nearest
}
