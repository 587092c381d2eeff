// What an export has to mix.

import { decibels, fadeLevel, gainFades } from "../../runtime/animation/gain"
import { CutPart, type SceneNode } from "../../runtime/scene/node"
import type { Spans } from "../../runtime/timing/spans"
import { clampPan } from "../../shared/export/pan"
import type { AudioClip, SampledFade } from "../../shared/export/plan"
import type { ResolvedMedia } from "../../shared/media/resolved-media"
import { MEDIA_TAGS } from "../../shared/source/tags"
import { panTrack, trackOf, volumeTrack } from "./sampled-track"
import { type SceneClip, sceneClips, sourceTime, type Window } from "./scene-clips"

/** The files behind a scene's elements. */
export interface Files {
  /** The file that a `src` names; nothing for one that can't be read. */
  resolve(src: string): Pick<ResolvedMedia, "abs" | "info"> | undefined
}

/** The sound of that part of the scene, each clip with all that shapes it. */
export function audioPlan(files: Files, scene: SceneNode, spans: Spans, window: Window): AudioClip[] {
  const sceneDb = decibels(scene.props.volume)
  return Array.from(heardClips(files, scene, spans, window), ([clip, file]) =>
    audioClip(clip, file, sceneDb, window[0]),
  )
}

/** Whatever makes a sound in that part of the scene, as far as its file is known. */
export function* heardClips(files: Files, scene: SceneNode, spans: Spans, window: Window): Generator<HeardClip> {
  for (const clip of sceneClips(scene, spans, window)) {
    const { tag, props } = clip.node
    if (!MEDIA_TAGS.has(tag) || props.muted || typeof props.src !== "string") continue
    const file = files.resolve(props.src)
    if (file?.abs && file.info.hasAudio !== false) yield [clip, file]
  }
}

/** Whether something would sound there whose file can't be read now. */
export function missesSound(files: Files, scene: SceneNode, spans: Spans, window: Window): boolean {
  const plays = ({ node: { tag, props } }: SceneClip) => MEDIA_TAGS.has(tag) && !props.muted && props.src
  return Array.from(sceneClips(scene, spans, window)).some((clip) => {
    return plays(clip) && !files.resolve(String(clip.node.props.src))
  })
}

type HeardClip = [clip: SceneClip, file: NonNullable<ReturnType<Files["resolve"]>>]

function audioClip(clip: SceneClip, { abs, info }: HeardClip[1], sceneDb: number, first: number): AudioClip {
  const { node, from, to, rate } = clip
  return {
    path: abs,
    at: from - first,
    sourceStart: sourceTime(clip, from),
    duration: to - from,
    rate,
    volumeDb: decibels(node.props.volume) + sceneDb,
    sceneDb,
    source: node instanceof CutPart ? node.cut.source : node.source,
    volumeTrackSource: trackOf(node, "volume")?.source,
    volumeTrack: volumeTrack(clip, sceneDb),
    pan: clampPan(node.props.pan),
    panTrack: panTrack(clip),
    fades: sampledFades(clip),
    channels: info.audioChannels,
    track: info.audioTrack,
  }
}

/** So many steps are a curve to every ear. */
const FADE_STEPS = 64

/** The fades that play within the window. */
function sampledFades({ node, rate, start, end, from, to }: SceneClip): SampledFade[] {
  return gainFades(node, { rate, duration: end - start }).flatMap((fade) => {
    const first = start + fade.start - from
    if (fade.isOut ? first >= to - from : first + fade.seconds <= 0) return []
    const levels = Array.from({ length: FADE_STEPS + 1 }, (_, i) =>
      fadeLevel(fade, fade.start + (i / FADE_STEPS) * fade.seconds),
    )
    return [{ start: first, seconds: fade.seconds, levels }]
  })
}
