/*
 * Edits the words of a text, either in the area here or, through the button, on the canvas. Both
 * ways need the node to have a source, and without one they do nothing.
 */
import type { SceneNode } from "../../../../../runtime/scene/node"
import { Button } from "../../../ui/buttons/button"
import { TextArea } from "../../../ui/fields/text/text-area"
import { useProperties } from "../../properties"
import { Wide } from "../../section"
import styles from "./text-content.module.css"

export function TextContent(props: { node: SceneNode }) {
  const { own, project } = useProperties()
  const text = () => {
    // The result is dropped. The call ties this reading to the element's props, so that
    // textContent is asked again after an edit.
    own(props.node)
    return props.node.textContent()
  }

  function write(next: string): void {
    const { source, keyed } = props.node
    if (source)
      void project.edits.write([{ kind: "set", source, props: {}, text: next, keyed }], undefined, "Edit text")
  }

  return (
    <Wide>
      <div class={styles.content}>
        <header>
          Content
          <Button
            kind="quiet"
            tip="Edit on the canvas (double-click the text)"
            onClick={() => props.node.source && project.canvas()?.editText(props.node.source)}
          >
            edit in place
          </Button>
        </header>
        <TextArea label="Content" value={text()} rows={3} onChange={write} />
      </div>
    </Wide>
  )
}
