import { CutPart, type SceneNode } from "../../../runtime/scene/node"
import { holdersOf } from "../../../runtime/timing/scene-clock"
import { MEDIA_TAGS } from "../../../shared/source/tags"
import { heardClips } from "../../plan/audio-plan"
import { sceneClips } from "../../plan/scene-clips"
import { captionsOf } from "../cuts/clips/captions-of"
import { soundApart } from "../lanes/derive/sound-apart"
import type { Picture } from "../project/picture/picture"
import type { Selection } from "../project/selection/selection"

/** A clip whose words can be shown: captions stand beside it and name it by its id. */
export interface SpokenClip {
  id: string
  parent: string
  src: string
}

/**
 * The clips that are heard in the open scene and have no captions yet: those that are selected, or all where no clip is.
 * The picture of a video whose sound was unlinked stands for that sound.
 */
export function spokenClips(picture: Picture, selection: Selection) {
  const [mount, scene, spans] = [picture.mount(), picture.scene(), picture.spans()]
  if (!mount || !scene || !spans) return []
  const window = [0, picture.duration()] as const
  const heard = new Set(Array.from(heardClips(mount.media, scene, spans, window), ([{ node }]) => node))
  const playing = new Map(Array.from(sceneClips(scene, spans, window), (clip) => [clip.node, clip] as const))
  const clips = [...playing.keys()].filter(({ tag }) => MEDIA_TAGS.has(tag))
  const picked = new Set(selection.nodes().map(wholeOf))
  const selected = clips.filter((node) => [wholeOf(node), ...holdersOf(node)].some((each) => picked.has(each)))
  const sounds = soundApart(clips, {
    span(node) {
      const clip = playing.get(node)
      return clip && [clip.start, clip.end]
    },
  })
  const asked = (selected.length > 0 ? selected : clips).map((node) => sounds.get(node) ?? node)
  return [...new Set(asked.filter((node) => heard.has(node)).map(wholeOf))]
    .filter((clip) => captionsOf(clip).length === 0)
    .flatMap(spokenClip)
}

/**
 * Follows clips while their files are read: what it gives at the end is what has become of them, together with what was
 * cut out of them or added beside them.
 */
export function followClips(picture: Picture, clips: readonly SpokenClip[]): () => SpokenClip[] {
  const files = new Set(clips.map(({ src }) => src))
  const playing = () =>
    [...(picture.mount()?.world.root.walk() ?? [])]
      .filter(({ tag, props }) => MEDIA_TAGS.has(tag) && !props.muted && files.has(String(props.src)))
      .filter((node) => !(node instanceof CutPart) && captionsOf(node).length === 0)
      .flatMap(spokenClip)
  const asked = new Set(clips.map(({ id }) => id))
  const others = new Set(playing().flatMap(({ id }) => (asked.has(id) ? [] : id)))
  return () => playing().filter(({ id }) => !others.has(id))
}

const wholeOf = (node: SceneNode) => (node instanceof CutPart ? node.cut : node)

function spokenClip({ id, parent, props }: SceneNode): SpokenClip[] {
  return id && parent?.source ? [{ id, parent: parent.source, src: String(props.src) }] : []
}
