import { type Accessor, createMemo } from "solid-js"
import { frameSize } from "../../../runtime/scene/frame-size"
import { heardClips } from "../../plan/audio-plan"
import type { Picture } from "../project/picture/picture"
import type { SceneFacts } from "./settings/summary"

/** What an export of the open scene covers: its work area, or all of it. */
export function createSceneFacts(picture: Picture): Accessor<SceneFacts> {
  const hasAudio = createMemo(() => isHeard(picture))
  return createMemo(() => {
    const scene = picture.scene()
    if (scene) picture.follow(scene)
    const [start, end] = picture.workarea()
    return {
      ...frameSize(scene ?? { props: {} }),
      fps: picture.fps(),
      duration: end - start,
      workArea: start > 0 || end < picture.duration(),
      hasAudio: hasAudio(),
    }
  })
}

/** By the exporter's own rule: sounds inside groups have no lane. */
function isHeard(picture: Picture): boolean {
  picture.content()
  const [shown, scene, spans] = [picture.mount(), picture.scene(), picture.spans()]
  return !shown || !scene || !spans || !heardClips(shown.media, scene, spans, picture.workarea()).next().done
}
