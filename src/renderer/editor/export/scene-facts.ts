import { type Accessor, createMemo } from "solid-js"
import { frameSize } from "../../../runtime/scene/frame-size"
import { heardClips } from "../../worker/plan/audio-plan"
import type { EditorProject } from "../project/editor-project"
import type { SceneFacts } from "./settings/summary"

/** What an export of the open scene covers: its work area, or all of it. */
export function createSceneFacts(project: EditorProject): Accessor<SceneFacts> {
  const hasAudio = createMemo(() => isHeard(project))
  return createMemo(() => {
    const scene = project.scene()
    if (scene) project.follow(scene)
    const [start, end] = project.workarea()
    return {
      ...frameSize(scene ?? { props: {} }),
      fps: project.fps(),
      duration: end - start,
      workArea: start > 0 || end < project.duration(),
      hasAudio: hasAudio(),
    }
  })
}

/** By the exporter's own rule: sounds inside groups have no lane. */
function isHeard(project: EditorProject): boolean {
  project.content()
  const [shown, scene, spans] = [project.mount(), project.scene(), project.spans()]
  return !shown || !scene || !spans || !heardClips(shown.media, scene, spans, project.workarea()).next().done
}
