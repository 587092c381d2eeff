import type { SceneNode } from "../../../../runtime/scene/node"
import { dragKeys } from "../../actions/keyframes/drag-keys"
import { keyTime } from "../../lanes/keyframes/key-edits"
import type { Clip } from "../../lanes/tracks"
import { standing } from "../../project/edits/prop-edits"
import type { Timeline } from "../timeline"
import { mediaSpeed } from "../view/media-speed"

/** Moves a keyframe in time. A click puts the playhead on it. */
export function dragKey(
  { project, lanes, viewport }: Timeline,
  press: PointerEvent,
  { node }: Clip,
  key: SceneNode,
): void {
  if (press.button !== 0) return
  press.stopPropagation()

  project.selection.select(key.source, { toggle: press.shiftKey })
  const span = project.picture.spans()?.get(node)
  const scene = project.picture.sceneSpan(node)
  if (press.shiftKey || !span || !scene || lanes.isLocked(node)) return
  const speed = mediaSpeed(span, scene[1] - scene[0])
  dragKeys(project, press, {
    clip: node,
    keys: () => [key],
    secondsPerPx: () => speed / viewport.zoom(),
    hold: () => lanes.holdLanes().release,
    click() {
      // A build that came after the press has put another node in the clip's place.
      const clip = standing(project.picture, node) ?? node
      const at = project.picture.sceneTimeOfLocal(clip, keyTime(key))
      if (at !== undefined) project.playback.setTime(at)
    },
  })
}
