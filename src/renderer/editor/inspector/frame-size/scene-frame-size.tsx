import { Show } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { closeFrameSize, frameSizeOpen } from "./commands"
import { FrameSizeDialog } from "./frame-size-dialog"

/** The dialog for the scene on show, while it is asked for. Stands once in the project's page. */
export function SceneFrameSize(props: { project: EditorProject }) {
  return (
    // By address: a build that an agent brings meanwhile leaves the dialog as it is.
    <Show when={frameSizeOpen() && props.project.picture.scene()?.source} keyed>
      {(source) => {
        const scene = () => props.project.picture.node(source)!
        return (
          <FrameSizeDialog
            width={scene().props.width}
            height={scene().props.height}
            onApply={(size) => void props.project.edits.setProps(scene(), { ...size })}
            onClose={closeFrameSize}
          />
        )
      }}
    </Show>
  )
}
