/*
 * Toggles the box behind a text, with the background prop alone deciding whether there is one.
 * Adding and removing are each a single labelled write of several props.
 */
import type { SceneNode } from "../../../../../runtime/scene/node"
import { IconButton } from "../../../ui/buttons/button"
import { useProperties } from "../../properties"

/** Adds the box behind a text, or takes it away with all that was set of it. */
export function BackgroundButton(props: { node: SceneNode }) {
  const { own, project } = useProperties()
  const hasBox = () => own(props.node).background != null

  function add(): void {
    const box = { background: "#000000", backgroundOpacity: 0.6, backgroundPadding: 24 }
    void project.edits.writeProps(props.node, box, undefined, "Add text background")
  }

  function remove(): void {
    // The radius is cleared too, though add never sets it: one that was set later would otherwise
    // stay behind without its box.
    const none = {
      background: undefined,
      backgroundOpacity: undefined,
      backgroundPadding: undefined,
      backgroundRadius: undefined,
    }
    void project.edits.writeProps(props.node, none, undefined, "Remove text background")
  }

  return (
    <IconButton
      icon={hasBox() ? "close" : "plus"}
      label={hasBox() ? "Remove the background box" : "Add a background box"}
      onClick={() => (hasBox() ? remove() : add())}
    />
  )
}
