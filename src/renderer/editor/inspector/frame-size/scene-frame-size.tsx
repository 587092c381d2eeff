import { Show } from "solid-js"
import type { SourceEdits } from "../../project/edits/source-edits"
import type { Picture } from "../../project/picture/picture"
import { closeFrameSize, frameSizeOpen } from "./commands"
import { FrameSizeDialog } from "./frame-size-dialog"

/** The dialog for the scene on show, while it is asked for. Stands once in the project's page. */
export function SceneFrameSize(props: { picture: Picture; edits: SourceEdits }) {
  return (
    // By address: a build that an agent brings meanwhile leaves the dialog as it is.
    <Show when={frameSizeOpen() && props.picture.scene()?.source} keyed>
      {(source) => {
        const scene = () => props.picture.node(source)!
        return (
          <FrameSizeDialog
            width={scene().props.width}
            height={scene().props.height}
            onApply={(size) => void props.edits.setProps(scene(), { ...size })}
            onClose={closeFrameSize}
          />
        )
      }}
    </Show>
  )
}
