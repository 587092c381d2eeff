/*
 * Says where a clip's times come from when they aren't simply typed in: from the sound it is lined
 * up with, from its keep list, or from the clip that captions follow. The start can be taken back
 * into the user's hands, and the other two are notes that only inform.
 */
import { Show } from "solid-js"
import { cutParts, type SceneNode } from "../../../../../runtime/scene/node"
import { followTarget } from "../../../../../runtime/timing/follow"
import { round } from "../../../../../shared/numbers"
import { displayName } from "../../../elements/names"
import { Button } from "../../../ui/buttons/button"
import { useProperties } from "../../properties"
import { START } from "../../props/element-props"
import { PropField } from "../../props/prop-field"
import { Note } from "../../section"

/** When a clip starts. One that is placed by its sound says so, and can be let go of. */
export function StartField(props: { node: SceneNode }) {
  const { own, project } = useProperties()
  const syncTo = () => own(props.node).syncTo

  function stopSyncing(): void {
    // The start that the clip plays at now is written in the same edit that drops syncTo, so it
    // keeps its place. Where the picture has no span for it, it starts at 0.
    const start = round(project.picture.spans()?.get(props.node)?.start ?? 0)
    void project.edits.setProps(props.node, { syncTo: undefined, start })
  }

  return (
    <Show when={syncTo()} fallback={<PropField prop={START} />}>
      {(other) => (
        <Note>
          Lined up with {String(other())} by its audio, so the clip moves with that clip.{" "}
          <Button onClick={stopSyncing}>Stop syncing</Button>
        </Note>
      )}
    </Show>
  )
}

export function CutNote(props: { node: SceneNode }) {
  const { own } = useProperties()
  const ranges = () => {
    own(props.node)
    return cutParts(props.node).length
  }
  return (
    <Note>
      Plays the {ranges()} ranges of its keep list back to back. Trim, split or ripple delete them in the timeline.
    </Note>
  )
}

/** Captions that follow a clip have their times from it. */
export function FollowNote(props: { node: SceneNode }) {
  const { own, project } = useProperties()
  const clip = () => {
    own(props.node)
    // Which clip is followed depends on other elements as well, so the node's own props aren't
    // enough to read here.
    project.picture.shape()
    return followTarget(props.node)
  }
  const sentence = () => {
    const target = clip()
    // A string in place of a node is already a sentence to show.
    if (typeof target === "string") return target
    return `Follows ${displayName(target)}: shows the words that clip plays, when it plays them.`
  }
  return <Note>{sentence()}</Note>
}
