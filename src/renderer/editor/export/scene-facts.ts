import { type Accessor, createMemo } from "solid-js"
import { frameSize } from "../../../runtime/scene/frame-size"
import type { EditorProject } from "../project/editor-project"
import type { SceneFacts } from "./settings/summary"

/** What an export of the open scene covers: its work area, or all of it. */
export function createSceneFacts(project: EditorProject): Accessor<SceneFacts> {
  return createMemo(() => {
    const scene = project.scene()
    if (scene) project.follow(scene)
    const [start, end] = project.workarea()
    return {
      ...frameSize(scene ?? { props: {} }),
      fps: project.fps(),
      duration: end - start,
      workArea: start > 0 || end < project.duration(),
      hasAudio: !project.timeline() || project.audioLanes().some(({ clips }) => clips.length > 0),
    }
  })
}
