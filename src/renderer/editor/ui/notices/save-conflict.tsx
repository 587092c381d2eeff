/*
 * Draws an alert from a file name and three callbacks, and keeps no state of its own: whether it
 * stands is up to whoever renders it.
 */
import { srcFileName } from "../../../../shared/media/src-name"
import { Button, IconButton } from "../buttons/button"
import { Icon } from "../icon"
import styles from "./save-conflict.module.css"

/** Says that a save was refused, since the file is newer, and offers the ways on. */
export function SaveConflict(props: {
  file: string
  onOverwrite: () => void
  onRevert: () => void
  /**
   * Called by the cross alone; the other two buttons don't call it, so their own handlers have to
   * end the alert.
   */
  onClose: () => void
}) {
  return (
    <div class={styles.conflict} role="alert">
      <Icon name="error" />
      <p>{conflictText(props.file)}</p>
      <IconButton icon="close" label="Close" onClick={props.onClose} />
      <footer>
        <Button kind="primary" onClick={props.onOverwrite}>
          Overwrite
        </Button>
        <Button tip="Discard your changes and revert to the file's contents" onClick={props.onRevert}>
          Revert
        </Button>
      </footer>
    </div>
  )
}

/**
 * The closing words name both footer buttons, so a new label there needs a change here.
 */
function conflictText(file: string): string {
  return `Failed to save '${srcFileName(file)}': The content of the file is newer. Overwrite the file with your changes, or revert to the file's contents.`
}
