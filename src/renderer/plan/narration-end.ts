import type { SceneNode } from "../../runtime/scene/node"
import type { Spans } from "../../runtime/timing/spans"
import { NARRATION } from "../../shared/narration/narration"
import { VISUAL_TAGS } from "../../shared/source/tags"
import { workArea } from "../../shared/work-area"
import { type Files, heardClips } from "./audio-plan"
import { sceneClips, sourceTime, type Window } from "./scene-clips"

/** How the narration of a film ends in it: one that was voiced anew may have become longer than the film. */
export interface NarrationEnd {
  /** The scene that plays the last of it. */
  scene: SceneNode
  /** Seconds at the end of the narration that nobody hears. */
  unheard: number
  /** Seconds that are heard after the last picture. Captions are none. */
  unseen: number
  /** When it would be over, in seconds of the scene. */
  end: number
}

/** Less is a breath. */
const NOTICED_S = 0.25
const noticed = (seconds: number) => (seconds >= NOTICED_S ? seconds : 0)

/** Nothing where the film has no narration, or ends well with it. */
export function narrationEnd(files: Files, scenes: readonly SceneNode[], spans: Spans): NarrationEnd | undefined {
  let last: { heard: number; found: NarrationEnd } | undefined
  for (const scene of scenes) {
    const window = windowOf(scene, spans)
    for (const [clip, { info }] of heardClips(files, scene, spans, window)) {
      const heard = sourceTime(clip, clip.to)
      if (clip.node.props.src !== NARRATION || info.duration === undefined || heard <= (last?.heard ?? 0)) continue
      const unheard = noticed(info.duration - heard)
      const unseen = noticed(clip.to - lastPicture(scene, spans, window))
      last = { heard, found: { scene, unheard, unseen, end: clip.to + unheard / clip.rate } }
    }
  }
  return last && last.found.unheard + last.found.unseen > 0 ? last.found : undefined
}

function windowOf(scene: SceneNode, spans: Spans): Window {
  return workArea(scene.props.workarea, spans.sceneDuration.get(scene) ?? 0, scene.fps)
}

function lastPicture(scene: SceneNode, spans: Spans, window: Window): number {
  const pictures = Array.from(sceneClips(scene, spans, window)).filter(
    ({ node }) => VISUAL_TAGS.has(node.tag) && node.tag !== "captions",
  )
  // A film of words alone has no picture to lose.
  return pictures.length === 0 ? Infinity : Math.max(...pictures.map(({ to }) => to))
}

/** "The last 2.4 s of the narration aren't heard." */
export function narrationEndSentence({ unheard, unseen }: NarrationEnd): string {
  const [seconds, what] = unheard > 0 ? [unheard, "aren't heard"] : [unseen, "have no picture"]
  return `The last ${seconds.toFixed(1)} s of the narration ${what}.`
}
