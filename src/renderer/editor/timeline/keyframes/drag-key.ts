import type { SceneNode } from "../../../../runtime/scene/node"
import { keyTime, planKeyLanding } from "../../lanes/keyframes/key-edits"
import type { Clip } from "../../lanes/tracks"
import { track } from "../../ui/pointer-drag"
import type { Timeline } from "../timeline"
import { mediaSpeed } from "../view/media-speed"

const SLACK_PX = 3

/** Moves a keyframe in time. A click puts the playhead on it. */
export function dragKey(timeline: Timeline, press: PointerEvent, { node }: Clip, key: SceneNode): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { project } = timeline
  project.select(key.source, { toggle: press.shiftKey })
  const span = project.spans()?.get(node)
  const scene = project.sceneSpan(node)
  if (press.shiftKey || !span || !scene || timeline.isLocked(node)) return
  const speed = mediaSpeed(span, scene[1] - scene[0])
  const before = keyTime(key)
  const gesture = project.begin()
  const hold = timeline.holdLanes()
  let time: number | undefined
  track(
    ({ clientX }) => {
      const dx = clientX - press.clientX
      if (time === undefined && Math.abs(dx) < SLACK_PX) return
      time = project.snap(Math.max(0, before + (dx / timeline.zoom()) * speed))
      gesture.change(planKeyLanding([{ key, time }], project.fps()))
    },
    () => {
      hold.release()
      if (time !== undefined && time !== before) {
        void gesture.commit("Move keyframe")
        return
      }
      gesture.cancel()
      const at = time === undefined ? project.sceneTimeOfLocal(node, before) : undefined
      if (at !== undefined) project.setTime(at)
    },
    () => {
      hold.release()
      gesture.cancel()
    },
  )
}
