/*
 * Draws the thumbnail row of the form: the picture, the buttons that choose, take or remove it,
 * its file name and its problems. The name comes from the draft and the picture from
 * form.thumbnail(), so a name without a picture reads "Cannot show this image", and neither of
 * them "YouTube picks one". A frame is drawn by thumbnailOfFrame, which is handed to the form's
 * keepFrame to call.
 */
import { createSignal, Show } from "solid-js"
import type { Problem } from "../../../../../shared/publish/checks"
import type { EditorProject } from "../../../project/editor-project"
import { Button } from "../../../ui/buttons/button"
import { fileName } from "../../file-path"
import { SettingGroup } from "../../form/setting"
import { Problems } from "./problems"
import { thumbnailOfFrame } from "./thumbnail"
import type { YouTubeForm } from "./youtube-form"
import styles from "./youtube-panel.module.css"

/** The picture that stands for the video: a frame of it, or any image. */
export function ThumbnailField(props: { project: EditorProject; form: YouTubeForm; problems: Problem[] }) {
  // Read once, outside of Solid's tracking: a mounted field stays with the project and form it
  // began with, while the problems are read from the props to stay current.
  const { project, form } = props
  const [isSaving, setSaving] = createSignal(false)
  const name = () => form.draft().thumbnail

  async function takeFrame(): Promise<void> {
    // Turns the frame button off until the form is done with this frame, so a second click can't
    // start another one meanwhile.
    setSaving(true)
    await form.keepFrame(() => thumbnailOfFrame(project))
    setSaving(false)
  }

  return (
    <SettingGroup title="Thumbnail">
      <div class={styles.thumbnail}>
        <Show when={form.thumbnail()} fallback={<span>{name() ? "Cannot show this image" : "YouTube picks one"}</span>}>
          {(image) => <img src={image()} alt="Thumbnail" />}
        </Show>
        <div>
          <Button onClick={form.chooseThumbnail}>Choose Image…</Button>
          <Button tip="Use the frame under the playhead" disabled={isSaving()} onClick={takeFrame}>
            Use Current Frame
          </Button>
          <Show when={name()}>
            <Button kind="link" onClick={() => form.change({ thumbnail: undefined })}>
              Remove
            </Button>
          </Show>
        </div>
      </div>
      <Show when={name()}>
        {(name) => (
          <p class={styles.note} data-tip={name()}>
            {fileName(name())}
          </p>
        )}
      </Show>
      <Problems of="thumbnail" form={form} all={props.problems} />
    </SettingGroup>
  )
}
