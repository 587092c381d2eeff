/*
 * Shows one publish job as a list item, with its state, progress and notes, and offers the actions
 * that fit the state. The row keeps no state of its own: it derives what it shows from the job in
 * its props and sends cancel, retry and dismiss to the publishing store by job id.
 */
import { For, Show } from "solid-js"
import { PLATFORM_LABELS } from "../../../../shared/publish/draft"
import type { PublishJobView } from "../../../../shared/publish/job"
import type { Main } from "../../project/main"
import { IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { Progress } from "../../ui/notices/progress"
import { attempt, notify } from "../../ui/toast"
import { fileName } from "../file-path"
import { isPublishing, publishing, publishStatus } from "./account/accounts"
import { GuideLink } from "./account/guide-link"
import { savePublishForms } from "./form/youtube-form"

/** One video on its way to its channel. */
export function PublishRow(props: { job: PublishJobView; main: Main }) {
  const jobs = publishing(props.main)
  // An empty title falls back to the file's name too, since || treats it like a missing one.
  const title = () => props.job.title || fileName(props.job.file)
  const isRunning = () => isPublishing(props.job)
  // Finishing shows a bar only while there is progress left: at 0.4 it is drawn, at 1 it goes
  // away.
  const hasProgress = () =>
    ["uploading", "processing"].includes(props.job.state) || (props.job.state === "finishing" && props.job.progress < 1)

  async function retry(): Promise<void> {
    // Edits still held in the publish forms are saved before the job is retried. If the save
    // rejects, the retry is not sent.
    await savePublishForms()
    jobs.retry(props.job.id)
  }

  async function copyLink(): Promise<void> {
    // Both outcomes become a boolean, so a refused clipboard ends in the error notice and not in a
    // rejected handler. The url is present because the button is drawn only for a job that has
    // one.
    const isCopied = await navigator.clipboard.writeText(props.job.url!).then(
      () => true,
      () => false,
    )
    notify(isCopied ? "Link copied" : "Could not copy the link", isCopied ? "info" : "error")
  }

  // Processing at progress 0 passes undefined to the bar, while 0.3 is passed as it is. Once
  // cancelling is set, the cancel and link buttons both disappear, so a second cancel cannot be
  // pressed. A postId means a video already exists on YouTube, hence the stronger label. A failed
  // job that has a url offers its link and Retry together.
  return (
    <li data-publish="" data-state={props.job.state} data-flawed={props.job.notes.length > 0 ? "" : undefined}>
      <header>
        <Icon name="globe" size={14} />
        <b data-tip={title()}>{title()}</b>
        <Show when={!isRunning()}>
          <IconButton icon="close" iconSize={13} label="Dismiss" onClick={() => jobs.dismiss(props.job.id)} />
        </Show>
      </header>
      <small data-tip={props.job.file}>
        {[PLATFORM_LABELS[props.job.platform], props.job.account.name, fileName(props.job.file)].join(" · ")}
      </small>
      <Show when={isRunning() && hasProgress()}>
        <Progress
          label={`Publish of ${title()}`}
          value={props.job.state === "processing" && props.job.progress === 0 ? undefined : props.job.progress}
        />
      </Show>
      <p role={props.job.state === "failed" ? "alert" : undefined}>{publishStatus(props.job)}</p>
      <For each={props.job.notes}>{(note) => <p>{note}</p>}</For>
      <footer>
        <Show when={isRunning() && !props.job.cancelling}>
          <button
            type="button"
            data-tip={props.job.postId ? "Stop, and delete the video from YouTube" : "Stop the upload"}
            onClick={() => jobs.cancel(props.job.id)}
          >
            {props.job.postId ? "Cancel and Delete" : "Cancel"}
          </button>
        </Show>
        <Show when={props.job.url && props.job.state !== "canceled" && !props.job.cancelling}>
          <button type="button" onClick={() => attempt(() => props.main.invoke("app:open-external", props.job.url!))}>
            Open on YouTube
          </button>
          <button type="button" onClick={copyLink}>
            Copy Link
          </button>
        </Show>
        <Show when={props.job.state === "failed" && props.job.help}>
          <GuideLink section={props.job.help}>How to Fix</GuideLink>
        </Show>
        <Show when={props.job.state === "failed" || props.job.state === "canceled"}>
          <button type="button" onClick={retry}>
            Retry
          </button>
        </Show>
      </footer>
    </li>
  )
}
