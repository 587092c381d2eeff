// The one clip whose looks panels show and change, at the playhead.

import { CutPart, cutParts, isCut, type SceneNode } from "../../../../runtime/scene/node"
import { displayName } from "../../elements/names"
import { clipOf } from "../../elements/params/sections"
import { keyTime } from "../../lanes/keyframes/key-edits"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"

/** Of the selected clips the first video, or else the first one that fits. What belongs to a clip stands for it. */
export function clipAtWork(project: EditorProject, fits: (clip: SceneNode) => boolean): SceneNode | undefined {
  // An effect that was added counts, and so does a prop of a part that its clip was given.
  project.picture.content()
  const clips = project.selection.nodes().flatMap((node) => {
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
    picked.tag === "keyframe" ? project.picture.sceneTimeOfLocal(part, keyTime(picked)) : project.playhead.time()
  return partAt(project, parts, timeIn) ?? parts[0] ?? clip
}

/** The part of a cut clip that plays at the playhead, or at a time that may depend on the part. */
export function partAt(
  { playhead, picture }: EditorProject,
  parts: readonly SceneNode[],
  timeIn: (part: SceneNode) => number | undefined = () => playhead.time(),
): SceneNode | undefined {
  return parts.find((part) => {
    const [start, end] = picture.sceneSpan(part) ?? [Infinity, Infinity]
    const time = timeIn(part)
    return time !== undefined && time >= start && time < end
  })
}

/** What panels call it: by its scene's name and its own. */
export function clipTitle(picture: Picture, clip: SceneNode): string {
  picture.content()
  const scene = picture.scene()
  return `${scene ? displayName(scene) : "Scene"} · ${displayName(clip)}`
}
