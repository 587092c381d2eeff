import { createMemo, untrack } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { syncOffsets } from "../../cuts/sound/sync-offsets"
import { DUPLICATE_COLORS } from "../../lanes/colors"
import type { Clip } from "../../lanes/tracks"
import type { Picture } from "../../project/picture/picture"
import type { ViewState } from "../../project/view/view-state"
import { type Duplicates, duplicateFrames, type MediaClip } from "../view/duplicate-frames"
import { mediaSpeed } from "../view/media-speed"
import type { SceneLanes } from "./scene-lanes"

/** What clips have to say of each other. */
export interface ClipNotes {
  /** The frames of a video that another one shows, too; nothing while they aren't marked. */
  duplicatesOf(node: SceneNode): Duplicates | undefined
  /** How many seconds late a sound runs against the picture that it was unlinked from, or the picture against its sound. */
  lateness(node: SceneNode): number | undefined
}

export function createClipNotes(picture: Picture, view: ViewState, { tracks, model }: SceneLanes): ClipNotes {
  const duplicates = createMemo(() => {
    if (!view.tracks().duplicates) return undefined
    const clips = tracks().video.flatMap((lane) => lane.clips.flatMap((clip) => mediaClip(clip) ?? []))
    return duplicateFrames(clips, picture.fps(), DUPLICATE_COLORS.length)
  })

  function mediaClip({ node, start, end }: Clip): MediaClip<SceneNode> | undefined {
    const span = untrack(() => picture.spans()?.get(node))
    const { src } = node.props
    if (node.tag !== "video" || typeof src !== "string" || !span) return undefined
    return { key: node, src, start, end, sourceIn: span.sourceIn, rate: mediaSpeed(span, end - start) }
  }

  const late = createMemo(() => {
    // Only unlinking leaves a muted video beside its sound.
    const isMuted = ({ node }: Clip) => node.tag === "video" && Boolean(node.props.muted)
    if (!tracks().video.some(({ clips }) => clips.some(isMuted))) return undefined
    const { clips, fps } = model()
    const asked = clips.map((clip) => {
      const props = clip.source === undefined ? undefined : picture.node(clip.source)?.props
      return { ...clip, src: props?.src, muted: Boolean(props?.muted) }
    })
    return syncOffsets(asked, fps)
  })

  return {
    duplicatesOf: (node) => duplicates()?.get(node),
    lateness: ({ source }) => (source === undefined ? undefined : late()?.get(source)),
  }
}
