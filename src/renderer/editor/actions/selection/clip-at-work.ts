// The one clip whose looks panels show and change, at the playhead.

import { CutPart, cutParts, isCut, type SceneNode } from "../../../../runtime/scene/node"
import { clamp } from "../../../../shared/numbers"
import type { Edit, EditResult } from "../../../../shared/source/edits"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { clipOf } from "../../elements/params/sections"
import { keyTime } from "../../lanes/keyframes/key-edits"
import type { At } from "../../lanes/keyframes/param-edits"
import type { EditorProject } from "../../project/editor-project"
import type { Gesture } from "../../project/edits/gesture"
import { notify } from "../../ui/toast"

/** Of the selected clips the first video, or else the first one that fits. What belongs to a clip stands for it. */
export function clipAtWork(project: EditorProject, fits: (clip: SceneNode) => boolean): SceneNode | undefined {
  // An effect that was added counts, and so does a prop of a part that its clip was given.
  project.content()
  const clips = project.selectedNodes().flatMap((node) => {
    const clip = clipOf(node)
    return clip && fits(clip) ? playing(project, clip, node) : []
  })
  return clips.find(({ tag }) => tag === "video") ?? clips[0]
}

/**
 * Keyframes of a cut clip run on the clocks of its parts. Who picks one of them, or the whole clip, means the part that
 * plays it, or else the one at the playhead.
 */
function playing(project: EditorProject, clip: SceneNode, picked: SceneNode): SceneNode {
  const cut = clip instanceof CutPart ? clip.cut : clip
  if (!isCut(cut)) return clip
  // They have their clip's props since it was last asked for them.
  const parts = cutParts(cut)
  if (clip instanceof CutPart) return clip
  const timeIn = (part: SceneNode) =>
    picked.tag === "keyframe" ? project.sceneTimeOfLocal(part, keyTime(picked)) : project.time()
  const plays = (part: SceneNode) => {
    const [start, end] = project.sceneSpan(part) ?? [Infinity, Infinity]
    const time = timeIn(part)
    return time !== undefined && time >= start && time < end
  }
  return parts.find(plays) ?? parts[0] ?? clip
}

/** The playhead on the clock of a clip's keyframes. Before and behind the clip it is on the nearest frame. */
export function playheadOn(project: EditorProject, clip: SceneNode): At {
  project.timing()
  const frame = 1 / project.fps()
  const [start, end] = project.sceneSpan(clip) ?? [0, 0]
  const time = clamp(project.time(), start, Math.max(start, end - frame))
  return { local: project.localTime(clip, time), tolerance: frame / 2 }
}

/** Writes edits of a clip, unless a lock holds it. */
export async function writeTo(
  project: EditorProject,
  clip: SceneNode,
  edits: readonly Edit[],
  label: string,
): Promise<EditResult | undefined> {
  const gesture = beginOn(project, clip)
  gesture.change(edits)
  return gesture.commit(label)
}

/** Starts a change of a clip. While a lock holds that, nothing shows, and the end says why. */
export function beginOn(project: EditorProject, clip: SceneNode): Pick<Gesture, "change" | "commit" | "cancel"> {
  if (!project.isLocked(clip)) return project.begin()
  let isChanged = false
  return {
    change: (edits) => {
      isChanged = edits.length > 0
    },
    async commit() {
      if (isChanged) notify(LOCK_HINT, "error")
      return undefined
    },
    cancel() {},
  }
}
