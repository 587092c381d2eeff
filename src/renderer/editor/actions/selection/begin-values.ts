import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { type At, planProps } from "../../lanes/keyframes/param-edits"
import type { EditorProject } from "../../project/editor-project"
import { standing } from "../../project/edits/prop-edits"
import type { ValueGesture } from "../../ui/fields/value-gesture"
import { inTurn } from "../in-turn"

/**
 * Takes hold of props of the clip, or of an element on it, as they are at the playhead: an animated one gets its key
 * there. While the film plays, each step is about where the playhead is by then.
 */
export function beginValues(
  project: EditorProject,
  clip: SceneNode,
  owner: SceneNode,
  label: string,
): ValueGesture<Readonly<Props>> {
  const gesture = project.edits.beginOn(clip)
  let values: Readonly<Props> = {}
  // Another build may have taken the place of the one that the hold began on.
  const playhead = () => project.picture.playheadOn(standing(project.picture, clip) ?? clip)
  function show(at: At): void {
    const now = standing(project.picture, owner) ?? owner
    gesture.change(planProps(now, at, values))
  }
  return {
    set(next) {
      values = next
      show(playhead())
    },
    done() {
      const at = playhead()
      // A key that the last change added here may not have come on show yet, and would be added twice.
      const write = inTurn(() => {
        show(at)
        return gesture.commit(label)
      })
      void write(project)
    },
    cancel: gesture.cancel,
  }
}
