import { CutPart, type SceneNode } from "../../../runtime/scene/node"
import { MEDIA_TAGS } from "../../../shared/source/tags"
import { heardClips } from "../../worker/plan/audio-plan"
import { captionsOf } from "../cuts/clips/captions-of"
import type { EditorProject } from "../project/editor-project"

/** A clip whose words can be shown: captions stand beside it and name it by its id. */
export interface SpokenClip {
  id: string
  parent: string
  src: string
}

/** The clips that are heard in the open scene and have no captions yet: the selected ones, or all where none is selected. */
export function spokenClips(project: Pick<EditorProject, "mount" | "scene" | "spans" | "duration" | "selectedNodes">) {
  const [mount, scene, spans] = [project.mount(), project.scene(), project.spans()]
  if (!mount || !scene || !spans) return []
  const heard = Array.from(heardClips(mount.media, scene, spans, [0, project.duration()]), ([{ node }]) =>
    wholeOf(node),
  )
  const selected = new Set(project.selectedNodes().map(wholeOf))
  const chosen = [...new Set(heard)].filter((clip) => selected.has(clip))
  const clips = chosen.length > 0 ? chosen : [...new Set(heard)]
  return clips.filter((clip) => captionsOf(clip).length === 0).flatMap(spokenClip)
}

/**
 * Follows clips while their files are read: what it gives at the end is what has become of them, together with what was
 * cut out of them or added beside them.
 */
export function followClips({ mount }: Pick<EditorProject, "mount">, clips: readonly SpokenClip[]): () => SpokenClip[] {
  const files = new Set(clips.map(({ src }) => src))
  const playing = () =>
    [...(mount()?.world.root.walk() ?? [])]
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
