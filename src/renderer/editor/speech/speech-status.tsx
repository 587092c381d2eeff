/*
 * Folds three sources of speech work into one line of the status bar with a text, a progress share
 * and a way to cancel. The sources are signals read inside one derived function, so the line
 * appears, changes its subject and vanishes as they do. While a general model download runs, the
 * text is also a button to the transcription settings; otherwise it is plain text.
 */
import { Show } from "solid-js"
import { openSettings } from "../commands/settings/groups"
import { Button } from "../ui/buttons/button"
import { Icon } from "../ui/icon"
import { Progress } from "../ui/notices/progress"
import { captioning } from "./captioning"
import { downloadText, percent } from "./download-text"
import { cancelDownload, cancelModel, modelDownload, modelName, neededModel } from "./model-download"
import styles from "./speech-status.module.css"

/** In the status bar: which models are on their way, or which captions, and how far they are. */
export function SpeechStatus() {
  // The order decides what shows when several are at work: the general download first, then a
  // single needed model, then captions. A falsy result hides the line.
  const shown = () => {
    const download = modelDownload()
    if (download) {
      const text = `Downloading speech models: ${downloadText(download)}`
      // The progress bar takes a fraction, so 40 percent becomes 0.4. Cancel is bound to the
      // download that was read here.
      return { text, share: percent(download) / 100, cancel: () => void cancelDownload(download) }
    }
    const needed = neededModel()
    if (needed) {
      const text = `Downloading ${modelName(needed)}: ${downloadText(needed)}`
      return { text, share: percent(needed) / 100, cancel: () => void cancelModel(needed) }
    }
    const making = captioning()
    // Share and cancel pass through as captioning gave them; only the text is reworded.
    return making && { ...making, text: `Captions of ${making.text}` }
  }
  return (
    <Show when={shown()}>
      {(work) => (
        <span class={styles.work} role="status">
          <Icon name="captions" size={14} />
          <span class={styles.progress}>
            <Progress label="How far it is" value={work().share} />
          </span>
          {/* Before the text, whose length changes: it never moves under the pointer. */}
          <Button kind="link" onClick={() => work().cancel()}>
            Cancel
          </Button>
          <Show
            when={modelDownload()}
            fallback={
              <span class={styles.text} data-tip={work().text}>
                {work().text}
              </span>
            }
          >
            <button
              type="button"
              class={styles.text}
              data-tip="Settings > Transcription"
              onClick={() => openSettings("Transcription")}
            >
              {work().text}
            </button>
          </Show>
        </span>
      )}
    </Show>
  )
}
