/*
 * Draws the page where one scene is published and hands a press of Publish to the scene's form.
 * The form from youtubeFormOf is the shared state that the sections read and change. The export
 * settings and the scene's facts give a forecast of the file, from which the form derives the
 * problems shown beside the fields and learns whether the film is a Short. Without a usable
 * channel the page sends the user to the settings and watches the route, so that the export page
 * opens again on the way back.
 */
import { createEffect, createMemo, createRoot, createSignal, For, on, onCleanup, Show } from "solid-js"
import { outputSize } from "../../../../../shared/export/picture"
import { audioOnly, normalizeExport } from "../../../../../shared/export/settings"
import { isShort, type MediaFacts } from "../../../../../shared/publish/checks"
import { openSettings } from "../../../commands/settings/groups"
import { setCover } from "../../../layout/shell"
import type { EditorProject } from "../../../project/editor-project"
import { route } from "../../../project/route"
import { Button } from "../../../ui/buttons/button"
import { Select } from "../../../ui/menu/select"
import { fileName } from "../../file-path"
import { ExportFoot } from "../../form/export-foot"
import type { ExportForm } from "../../form/export-form"
import fileForm from "../../form/file-form.module.css"
import { Hint, Setting } from "../../form/setting"
import { exportJobs } from "../../jobs/export-jobs"
import { createSceneFacts } from "../../scene-facts"
import account from "../account/account.module.css"
import { KEYRING_LOCKED, publishing } from "../account/accounts"
import { Avatar } from "../account/avatar"
import { ConnectGuide } from "../account/connect-guide"
import { PageLink } from "../account/guide-link"
import { Details } from "./details"
import { Problems } from "./problems"
import { Published } from "./published"
import { ThumbnailField } from "./thumbnail-field"
import { Visibility } from "./visibility"
import { type YouTubeForm, youtubeFormOf } from "./youtube-form"
import styles from "./youtube-panel.module.css"

/**
 * Sets how far the shown time may lag: up to about 30 seconds after a moment passes, the sections
 * that take now() still see it as ahead.
 */
const CLOCK_MS = 30_000

/** A scene's way to the connected channel: the file, what YouTube shows with it, and when. */
export function YouTubePanel(props: { project: EditorProject; scene: string; exporting: ExportForm }) {
  // Solid runs a component once, so these are read a single time. Another project or scene needs a
  // newly mounted panel.
  const { project, scene, exporting } = props
  const form = youtubeFormOf(project, scene)
  const social = publishing(project.main)
  const facts = createSceneFacts(project.picture)
  const [now, setNow] = createSignal(Date.now())
  // A waiting video whose time passes stops waiting.
  const ticking = setInterval(() => setNow(Date.now()), CLOCK_MS)
  // Filled by the ref when the markup is created, so read it from handlers such as publish and not
  // while the component is being set up.
  let fields!: HTMLDivElement
  // A question about a file was asked of its export, not of a publish.
  exporting.stepBack()
  // The interval would go on firing after the panel is gone, so it is cleared first. The save is
  // started but not awaited, because a cleanup cannot hold up the unmount.
  onCleanup(() => {
    clearInterval(ticking)
    void form.save()
  })

  /** The file that the export will write. */
  const predicted = createMemo<MediaFacts>(() => {
    // Format, video and audio come from the normalized settings, so the forecast does not rest on
    // raw form values.
    const { format, video, audio } = normalizeExport(exporting.settings())
    const { width, height, duration } = facts()
    // An audio format rules out a picture even while video is switched on. A missing enabled flag
    // counts as on, since only an explicit false turns a track off.
    const hasVideo = !audioOnly(format) && video.enabled !== false
    // The size is a fixed 1, not a measurement. Width and height come from outputSize, so a scaled
    // export is judged by its scaled picture and not by the scene's own size.
    return {
      size: 1,
      duration,
      ...outputSize(width, height, video),
      container: format,
      hasVideo,
      hasAudio: audio.enabled !== false,
    }
  })
  // For a chosen file the facts come from its check and are null until there is one, which keeps
  // the Short hint hidden meanwhile.
  const file = () => (form.source().kind === "file" ? (form.check()?.facts ?? null) : predicted())
  const problems = createMemo(() => form.problems(predicted()))
  // Being a memo, it passes on a change of the answer alone: a trim that leaves the film a Short
  // does not reload the form.
  const isShortFilm = createMemo(() => predicted().hasVideo && isShort(predicted()))
  // Without defer, on() also runs the first time, so this is the panel's initial load as well as
  // the reload when the film becomes a Short or stops being one.
  createEffect(on(isShortFilm, (isShort) => void form.reload({ isShort })))

  async function publish(): Promise<void> {
    // The forecast is passed in at the press, so readiness is judged by the current export
    // settings.
    if (!form.isReady(predicted())) {
      // Brings the first marked error into the middle of the view. When no error is drawn, nothing
      // scrolls and publish still stops.
      fields.querySelector('[data-level="error"]')?.scrollIntoView({ block: "center" })
      return
    }
    await form.publish(exporting)
  }

  return (
    <>
      <div ref={fields} class={fileForm.fields} inert={!form.isRead()}>
        <Show when={social.state()}>
          <Channel social={social} project={project.id} />
        </Show>
        <VideoSource project={project} scene={scene} form={form} />
        <Problems of="file" form={form} all={problems()} />
        <Show when={file()?.hasVideo && isShort(file()!)}>
          <Hint>YouTube will show it as a Short: it is vertical or square and 3 minutes or shorter.</Hint>
        </Show>
        <For each={form.check()?.published}>
          {(record) => (
            <p class={styles.note} data-level="warning">
              You published this file on {new Date(record.publishedAt).toLocaleDateString()} as "{record.title}".{" "}
              <PageLink to={record.url}>Open it</PageLink>
            </p>
          )}
        </For>
        <Details project={project} scene={scene} form={form} problems={problems()} />
        <Visibility form={form} scene={scene} problems={problems()} now={now()} />
        <ThumbnailField project={project} form={form} problems={problems()} />
        <Published records={form.records()} now={now()} />
      </div>
      <ExportFoot
        form={exporting}
        isEmpty={!social.account() || !form.isRead() || form.isStarting()}
        error={form.error()}
        action={{ label: form.isStarting() ? "Starting…" : "Publish", run: publish }}
      />
    </>
  )
}

/** Where the video goes, or how to get there. */
function Channel(props: { social: ReturnType<typeof publishing>; project: string }) {
  // Taking social out of the props loses no updates, because state() and account() are read as
  // functions inside the markup.
  const { social } = props
  return (
    <section class={styles.channel} aria-label="Channel">
      <Show
        when={social.account()?.profile}
        fallback={
          <>
            <p>
              Connect your YouTube channel to publish this scene to it. Videos go straight from this computer to
              YouTube.
            </p>
            <ConnectGuide />
            <Button kind="primary" onClick={() => connectIn(props.project)}>
              {social.state()?.connecting ? "Connecting… Open Settings" : "Connect in Settings"}
            </Button>
          </>
        }
      >
        {(profile) => (
          <>
            <div class={account.channel} data-tip={profile().handle}>
              <Avatar profile={profile()} />
              <div>
                <b>{profile().name}</b>
                <small>{profile().handle}</small>
              </div>
            </div>
            <Show when={social.account()?.isLocked}>
              <p class={styles.note} data-level="warning">
                {KEYRING_LOCKED}
              </p>
            </Show>
            <Show when={social.account()?.hasEnded}>
              <p class={styles.note} data-level="warning">
                Pelmor's access to this channel has ended.
              </p>
              <Button kind="primary" onClick={() => connectIn(props.project)}>
                Connect Again in Settings
              </Button>
            </Show>
          </>
        )}
      </Show>
    </section>
  )
}

/** Who comes back from the settings goes on publishing. */
function connectIn(project: string): void {
  // The settings must open before the watch starts. Were the route still the project at the
  // effect's first run, the export page would open at once and the watch would end.
  openSettings("Connected Accounts")
  // The watch gets a root of its own because the panel that called this can be unmounted while the
  // settings are open, and an effect owned by the panel would end with it.
  createRoot((dispose) =>
    createEffect(() => {
      const now = route()
      // Returning without dispose keeps the watch alive, and the read of route() runs it again at
      // the next change.
      if (now.name === "settings") return
      // Someone who leaves the settings for another project or page is not pulled into the export
      // page.
      if (now.name === "project" && now.id === project) setCover("export")
      // The first route outside the settings ends the watch, so a later visit to the settings does
      // not trigger it.
      dispose()
    }),
  )
}

function VideoSource(props: { project: EditorProject; scene: string; form: YouTubeForm }) {
  const { project, form } = props
  // Undefined stands for the export source, which is why the note and the Select both test this
  // value.
  const chosen = () => {
    const source = form.source()
    return source.kind === "file" ? source.path : undefined
  }
  const files = () => {
    // Offers finished exports of this scene alone, and leaves out jobs that list anything offline.
    // A missing list and an empty one both pass.
    const done = exportJobs(project.main)
      .of(project)
      .filter((job) => job.state === "done" && job.scene === props.scene && !job.offline?.length)
    // The chosen path comes first and is kept even if no job wrote it, or the Select would hold a
    // value with no option. The Set drops repeats: chosen a.mp4 with jobs a.mp4 and b.mp4 gives
    // two entries.
    const paths = new Set([...(chosen() ? [chosen()!] : []), ...done.map(({ path }) => path)])
    return [...paths].map((path) => ({ value: path, label: fileName(path) }))
  }

  function choose(value: string): void {
    // The words "choose" and "export" share one value space with the paths, so they are tested
    // before a value is taken as a path.
    if (value === "choose") void form.chooseFile()
    else form.setSource(value === "export" ? { kind: "export" } : { kind: "file", path: value })
  }

  return (
    <Setting
      label="Video"
      note={
        chosen()
          ? "This file is uploaded as it is."
          : "Publish exports the scene first, with the Media File settings, then uploads that file."
      }
    >
      <Select
        title="Video"
        value={chosen() ?? "export"}
        options={[
          { value: "export", label: "Export this scene now" },
          ...files(),
          { value: "choose", label: "Choose a file…" },
        ]}
        onChange={choose}
      />
    </Setting>
  )
}
