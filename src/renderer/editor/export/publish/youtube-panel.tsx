/*
 * Holds the whole publishing form of a scene in one component: account, video, details,
 * visibility, thumbnail and past uploads. The scene's form from youtubeFormOf owns the draft, the
 * schedule and the source, and the fields write to it through calls such as change and
 * setSchedule. A forecast of the exported file and a clock signal feed the problems and the
 * waiting video, so these follow the export settings and the passing time. Publish checks
 * readiness, asks about a replacement, then either sends a chosen file or starts an export and
 * ties the publish to its job.
 */
import { createMemo, createResource, createSignal, For, onCleanup, Show } from "solid-js"
import { audioOnly, normalizeExport } from "../../../../shared/export/settings"
import { planDay, planTime } from "../../../../shared/plan/publish-date"
import {
  isShort,
  type MediaFacts,
  type Problem,
  YOUTUBE,
  YOUTUBE_CATEGORIES,
  youtubeTagsLength,
} from "../../../../shared/publish/checks"
import { parseTags } from "../../../../shared/publish/draft"
import { localIso, scheduleLabel } from "../../../../shared/publish/schedule"
import { askAgent } from "../../chat/session/agent-request"
import type { EditorProject } from "../../project/editor-project"
import { Button } from "../../ui/buttons/button"
import { TextArea } from "../../ui/fields/text-area"
import { TextBox } from "../../ui/fields/text-box"
import { Select } from "../../ui/menu/select"
import { attempt } from "../../ui/toast"
import { fileName } from "../file-path"
import { Choice, named } from "../form/choice"
import { ExportFoot } from "../form/export-foot"
import type { ExportForm } from "../form/export-form"
import fileForm from "../form/file-form.module.css"
import { Hint, Pair, Setting, SettingGroup } from "../form/setting"
import { exportJobs } from "../jobs/export-jobs"
import { createSceneFacts } from "../scene-facts"
import { Account } from "./account"
import { momentLabel, privacyLabel, publishing } from "./accounts"
import { dateOptions, timeOptions } from "./menus"
import { thumbnailOfFrame } from "./thumbnail"
import { youtubeFormOf } from "./youtube-form"
import styles from "./youtube-panel.module.css"

/**
 * Keep this shorter than MOVED_MS: the clock can be about 30 seconds old, and the one-minute
 * margin on the Move button has to outlast that.
 */
const CLOCK_MS = 30_000
/**
 * Used twice: as the smallest difference that counts as a moved time, and as the lead a new time
 * needs before Move to This Time is enabled.
 */
const MOVED_MS = 60_000

/**
 * The first entry is the fallback for a visibility that matches none of these, so private has to
 * stay first. With public in front, an unknown value would be shown as public.
 */
const VISIBILITY = [
  { value: "private", label: "Private", note: "Only you, and people you choose, can watch it." },
  {
    value: "unlisted",
    label: "Unlisted",
    note: "Anyone with the link can watch it; it is not in search or on your channel.",
  },
  { value: "public", label: "Public", note: "Everyone can find and watch it." },
] as const

/** A scene's way to the connected channel: the file, what YouTube shows with it, and when. */
export function YouTubePanel(props: { project: EditorProject; scene: string; exporting: ExportForm }) {
  // Read once when the component is set up, so a different scene needs a new mount.
  const { project, scene, exporting } = props
  const { main } = project
  const form = youtubeFormOf(project, scene)
  const social = publishing(main)
  const facts = createSceneFacts(project)
  const [now, setNow] = createSignal(Date.now())
  // A waiting video whose time passes stops waiting.
  const ticking = setInterval(() => setNow(Date.now()), CLOCK_MS)
  // Nothing is fetched while there is no account, because the source is then undefined, and a
  // change of profile id fetches again. The flag sent along is true only after refetch(true),
  // which Try again calls. Ordinary loads send false.
  const [options, { refetch }] = createResource(
    () => social.account()?.profile.id,
    (_: string, { refetching }: { refetching: unknown }) => main.invoke("publish:youtube-options", refetching === true),
  )
  // Holds the raw text of the tags field while it is edited. Null means that the field shows the
  // draft's tags joined with commas.
  const [tagLine, setTagLine] = createSignal<string | null>(null)
  // True while a frame is being saved, which disables the button so that a second press cannot
  // start another save.
  const [isSaving, setSaving] = createSignal(false)
  // Started without waiting, so the fields are drawn at once and follow the form when it changes.
  void form.reload()
  // Stops the clock, which would otherwise outlive the panel, and starts a save that the unmount
  // does not wait for.
  onCleanup(() => {
    clearInterval(ticking)
    void form.save()
    // A question about the file would publish its answer from another tab.
    exporting.stepBack()
  })

  const draft = form.draft
  const predicted = createMemo<MediaFacts>(() => {
    const { format, video, audio } = normalizeExport(exporting.settings())
    const { width, height, duration } = facts()
    // An audio format has no picture whatever the video settings say. A missing enabled flag
    // counts as on.
    const hasVideo = !audioOnly(format) && video.enabled !== false
    // Width and height are the scene's own here, and the size is a fixed 1 rather than a measured
    // one.
    return { size: 1, duration, width, height, container: format, hasVideo, hasAudio: audio.enabled !== false }
  })
  // A chosen file has no facts until its check is there. The null hides the Short hint until then.
  const file = () => (form.source().kind === "file" ? (form.check()?.facts ?? null) : predicted())
  // One memo serves all the problem lists below, so the form works the problems out once per
  // change and not once per field.
  const problems = createMemo(() => form.problems(predicted()))
  // Reading a Solid resource that has failed throws, so the error is tested first. Undefined then
  // leads to the built-in categories and an empty playlist list, and the rest of the form stays
  // usable.
  const channel = () => (options.error ? undefined : options())
  const day = () => planDay(isoOf(form.schedule().at)) ?? ""
  // An empty string means that no time is set. Picking a date then takes form.publishTime()
  // instead, while picking a time does nothing until there is a date.
  const time = () => planTime(isoOf(form.schedule().at)) ?? ""
  // Reading now() ties this to the clock, so the form is asked again at each tick.
  const waiting = () => form.waiting(now())
  const hasMoved = () => {
    const { mode, at } = form.schedule()
    // With no waiting video this parses an empty string to NaN, and the comparison below is then
    // false, so nothing counts as moved.
    const waits = Date.parse(waiting()?.publishAt ?? "")
    // Against a video waiting for 14:00:00, a schedule of 14:00:30 differs by 30,000 ms and counts
    // as the same time, while 15:00:00 differs by 3,600,000 ms and counts as moved. The explicit
    // undefined test keeps a time of 0 valid.
    return mode === "scheduled" && at !== undefined && Math.abs(at - waits) >= MOVED_MS
  }
  const open = (address: string) => void attempt(() => main.invoke("app:open-external", address))
  // The limit is in bytes, and text outside ASCII takes more than one each: "é" is 2 and most
  // emoji are 4. The title is counted by code points instead, so a simple emoji there is 1. The
  // label shows the byte count only beyond 80% of the limit.
  const descriptionBytes = () => new TextEncoder().encode(draft().description).length
  const visibility = () => VISIBILITY.find(({ value }) => value === draft().visibility) ?? VISIBILITY[0]

  const files = () => {
    // Only finished exports of this scene are offered, and a job that lists anything offline is
    // left out.
    const done = exportJobs(project)
      .of(project)
      .filter((job) => job.state === "done" && job.scene === scene && !job.offline?.length)
    const source = form.source()
    // The chosen file goes in first, so the Select has an option for its value even when no export
    // wrote it. The Set removes the repeat when an export did.
    const paths = [...new Set([...(source.kind === "file" ? [source.path] : []), ...done.map(({ path }) => path)])]
    return paths.map((path) => ({ value: path, label: fileName(path) }))
  }

  async function chooseFile(value: string): Promise<void> {
    if (value === "export") return form.setSource({ kind: "export" })
    // A failed pick becomes null and ends like a cancelled one: the source stays as it was and the
    // Select goes on showing it.
    const path = value === "choose" ? await main.invoke("publish:pick-video", project.id).catch(() => null) : value
    if (path) form.setSource({ kind: "file", path })
  }

  async function chooseThumbnail(): Promise<void> {
    // As with the video, null covers both a cancelled and a failed pick, and the present thumbnail
    // is kept.
    const image = await main.invoke("publish:pick-thumbnail", project.id).catch(() => null)
    if (image) form.change({ thumbnail: image })
  }

  async function takeFrame(): Promise<void> {
    setSaving(true)
    // The draft changes only after the frame has been stored, because change gets the result of
    // the save. The reset after this call counts on attempt not rejecting; otherwise the button
    // would stay disabled.
    await attempt(async () => {
      // Without a frame nothing is saved and the draft keeps its thumbnail.
      const frame = thumbnailOfFrame(project)
      if (frame)
        form.change({ thumbnail: await main.invoke("publish:save-frame", project.id, frame.name, frame.image) })
    }, "Could not save the frame")
    setSaving(false)
  }

  function suggest(): void {
    const name = project.scene()?.props.name
    // A scene named Intro with id s1 becomes "Intro" (id s1), and one without a name becomes just
    // "s1". The id is in both forms, so scenes with equal names stay distinct. This local named
    // hides the imported helper inside the function.
    const named = name ? `"${name}" (id ${scene})` : `"${scene}"`
    // The request limits the agent to the draft, so that publishing stays a press of the button by
    // the user.
    askAgent(
      project.id,
      `Suggest a YouTube title, description and tags for the scene ${named}. Base them on what the video says and shows: read its transcript and look at captures of it. Write them in the language of the video with publish_draft. Do not publish, export or change the edit: I will review the details in the Export page and publish myself.`,
    )
  }

  async function publish(): Promise<void> {
    // Readiness comes before the question, so nobody is asked about a replacement for a publish
    // that cannot start.
    if (!form.isReady(predicted())) return
    const replace = await form.confirmReplace()
    // Only an exact false stops here. Other results, undefined included, go on to form.publish, so
    // do not shorten this to a falsy test.
    if (replace === false) return
    // Read after the question is answered, so a source changed in the meantime is the one used.
    const source = form.source()
    if (source.kind === "file") return form.publish({ file: source.path }, replace)
    // The file does not exist yet, so the publish is given the id of the export job in place of a
    // path. It is called from the callback because the id is not known earlier.
    await exporting.start(undefined, ({ jobId }) => form.publish({ exportJobId: jobId }, replace))
  }

  // Defined inside the panel to share its problems and form. It draws a problem only if form.shows
  // agrees, and only errors get the alert role, so warnings do not interrupt a screen reader.
  const Problems = (own: { of: Problem["field"] }) => (
    <For each={problems().filter((problem) => problem.field === own.of && form.shows(problem))}>
      {({ level, message }) => (
        <p class={styles.note} data-level={level} role={level === "error" ? "alert" : undefined}>
          {message}
        </p>
      )}
    </For>
  )

  // The Select needs a string, so no playlist is "" in the field and undefined in the draft. The
  // waiting video's Move button may read at without a test because hasMoved() has already required
  // it. In the list of records, filter makes a new array, so reverse puts the last one first
  // without touching the form's own array. A record's "public" part appears only for a publish
  // time still ahead; a missing time parses to NaN and fails that comparison.
  return (
    <>
      <div class={fileForm.fields}>
        <Account social={social} main={main} />
        <Setting label="Video">
          <Select
            title="Video"
            value={sourceValue(form.source())}
            options={[
              { value: "export", label: "Export this scene now" },
              ...files(),
              { value: "choose", label: "Choose a file…" },
            ]}
            onChange={chooseFile}
          />
        </Setting>
        <Hint>
          {form.source().kind === "export"
            ? "Publish exports the scene first, with the Media File settings, then uploads that file."
            : "This file is uploaded as it is."}
        </Hint>
        <Problems of="file" />
        <Show when={file()?.hasVideo && isShort(file()!)}>
          <Hint>YouTube will show it as a Short: it is vertical or square and 3 minutes or shorter.</Hint>
        </Show>
        <For each={form.check()?.published}>
          {(record) => (
            <p class={styles.note} data-level="warning">
              You published this file on {new Date(record.publishedAt).toLocaleDateString()} as "{record.title}".{" "}
              <button type="button" onClick={() => open(record.url)}>
                Open it
              </button>
            </p>
          )}
        </For>

        <SettingGroup
          title="Details"
          action={
            <button
              type="button"
              class={styles.link}
              data-tip="Opens a chat with the request ready to send. The agent fills in the details; you review them here and publish."
              onClick={suggest}
            >
              Suggest with Agent…
            </button>
          }
        >
          <Show when={form.isSuggested()}>
            <p class={styles.note} role="status">
              The agent filled in these details. Read them and change anything before you publish.
            </p>
          </Show>
          <Setting label={`Title · ${[...draft().title].length}/${YOUTUBE.titleMax}`}>
            <TextBox
              label="Title"
              spellcheck
              placeholder="What the video is about"
              value={draft().title}
              onInput={({ currentTarget }) => form.change({ title: currentTarget.value })}
            />
          </Setting>
          <Problems of="title" />
          <Setting
            label={`Description${descriptionBytes() > YOUTUBE.descriptionMaxBytes * 0.8 ? ` · ${descriptionBytes()}/${YOUTUBE.descriptionMaxBytes}` : ""}`}
          >
            <TextArea
              label="Description"
              rows={5}
              placeholder="Tell viewers about your video"
              value={draft().description}
              onInput={(description) => form.change({ description })}
            />
          </Setting>
          <Problems of="description" />
          <Setting label={`Tags · ${youtubeTagsLength(draft().tags)}/${YOUTUBE.tagsMax}`}>
            <TextBox
              label="Tags"
              placeholder="Comma separated: editing, tutorial"
              value={tagLine() ?? draft().tags.join(", ")}
              onInput={({ currentTarget }) => {
                // The text is kept as typed next to the parsed tags. If the field showed the
                // joined tags at each key press, a comma or space just typed could vanish under
                // the cursor. Blur sets this back to null, and the field then shows what the draft
                // holds.
                setTagLine(currentTarget.value)
                form.change({ tags: parseTags(currentTarget.value) })
              }}
              onBlur={() => setTagLine(null)}
            />
          </Setting>
          <Problems of="tags" />
          <Pair>
            <Choice
              label="Category"
              value={draft().categoryId}
              options={(channel()?.categories.length ? channel()!.categories : YOUTUBE_CATEGORIES).map(titled)}
              onChange={(categoryId) => form.change({ categoryId })}
            />
            <Setting label="Playlist">
              <Select
                title="Playlist"
                disabled={!social.account()}
                value={draft().playlistId ?? ""}
                options={playlistOptions(channel()?.playlists ?? [], draft().playlistId)}
                onChange={(playlistId) => form.change({ playlistId: playlistId || undefined })}
              />
            </Setting>
          </Pair>
          <Show when={options.error}>
            {(error) => (
              <p class={styles.note} data-level="error">
                Pelmor could not read your playlists: {String(error().message).replace(/\.$/, "")}.{" "}
                <button type="button" onClick={() => refetch(true)}>
                  Try again
                </button>
              </p>
            )}
          </Show>
        </SettingGroup>

        <SettingGroup title="Visibility">
          <Choice
            label="When"
            value={form.schedule().mode}
            options={named(["scheduled", "now"] as const, {
              scheduled: "On the project's publish date",
              now: "Publish now",
            })}
            onChange={form.setWhen}
          />
          <Show
            when={form.schedule().mode === "scheduled"}
            fallback={
              <Choice
                label="Visibility"
                value={visibility().value}
                options={VISIBILITY}
                note={visibility().note}
                onChange={(visibility) => form.change({ visibility })}
              />
            }
          >
            <Pair>
              <Choice
                label="Date"
                value={day()}
                options={dateOptions(day(), planDay(localIso(now()))!)}
                onChange={(day) => form.setSchedule(day, time() || form.publishTime())}
              />
              <Choice
                label="Time"
                value={time()}
                options={timeOptions(time())}
                onChange={(time) => day() && form.setSchedule(day(), time, { remember: true })}
              />
            </Pair>
            <Problems of="publishAt" />
            <Hint>
              Private until then, when YouTube makes it public. It is the project's publish date, so a change here
              changes the plan. A time you pick also becomes this workspace's time for publish dates set without one.
            </Hint>
          </Show>
          <Show when={waiting()}>
            {(video) => (
              <div class={styles.waiting} role="status">
                <p>
                  <button type="button" data-tip={video().url} onClick={() => open(video().url)}>
                    {video().title}
                  </button>{" "}
                  waits on YouTube for <b>{scheduleLabel(Date.parse(video().publishAt!))}</b>.
                </p>
                <Show
                  when={hasMoved()}
                  fallback="Publishing again uploads this cut as a new video and deletes that one, so its link stops working."
                >
                  <p>The time above differs. To change only the time, move it on YouTube: nothing is uploaded again.</p>
                  <Button
                    disabled={form.isMoving() || form.schedule().at! <= now() + MOVED_MS}
                    onClick={() => form.moveWaiting()}
                  >
                    {form.isMoving() ? "Moving…" : "Move to This Time"}
                  </Button>
                </Show>
              </div>
            )}
          </Show>
          <Hint>
            Until YouTube has audited Pelmor, YouTube keeps every video uploaded from it private, whatever is chosen
            here.
          </Hint>
          <Choice
            label="Audience"
            value={draft().madeForKids ? "kids" : "all"}
            options={named(["kids", "all"] as const, {
              kids: "Yes, it is made for kids",
              all: "No, it is not made for kids",
            })}
            onChange={(audience) => form.change({ madeForKids: audience === "kids" })}
          />
        </SettingGroup>

        <SettingGroup title="Thumbnail">
          <div class={styles.thumbnail}>
            <Show
              when={form.thumbnail()}
              fallback={<span>{draft().thumbnail ? "Cannot show this image" : "YouTube picks one"}</span>}
            >
              {(image) => <img src={image()} alt="Thumbnail" />}
            </Show>
            <div>
              <Button onClick={chooseThumbnail}>Choose Image…</Button>
              <Button tip="Use the frame under the playhead" disabled={isSaving()} onClick={takeFrame}>
                Use Current Frame
              </Button>
              <Show when={draft().thumbnail}>
                <Button kind="quiet" onClick={() => form.change({ thumbnail: undefined })}>
                  Remove
                </Button>
              </Show>
            </div>
          </div>
          <Problems of="thumbnail" />
        </SettingGroup>

        <Show when={form.records().some(isKept)}>
          <SettingGroup title="Published from this project">
            <ul class={styles.records}>
              <For each={form.records().filter(isKept).reverse()}>
                {(record) => (
                  <li>
                    <button type="button" data-tip={record.url} onClick={() => open(record.url)}>
                      {record.title}
                    </button>
                    <small>
                      {[
                        momentLabel(Date.parse(record.publishedAt)),
                        record.privacy && privacyLabel(record.privacy),
                        record.privacy !== "public" &&
                          Date.parse(record.publishAt ?? "") > now() &&
                          `public ${momentLabel(Date.parse(record.publishAt!))}`,
                        record.status !== "processed" && record.status,
                      ]
                        .filter(Boolean)
                        .join(" · ")}
                    </small>
                  </li>
                )}
              </For>
            </ul>
          </SettingGroup>
        </Show>
        <Show when={form.error()}>
          {(error) => (
            <p class={styles.note} data-level="error" role="alert">
              {error()}
            </p>
          )}
        </Show>
      </div>
      <ExportFoot
        form={exporting}
        isEmpty={!social.account() || form.isStarting()}
        action={{ label: form.isStarting() ? "Starting…" : "Publish", run: publish }}
      />
    </>
  )
}

/**
 * Tests for undefined and not for a falsy value, so a timestamp of 0 is still converted.
 */
const isoOf = (at: number | undefined) => (at === undefined ? undefined : localIso(at))
/**
 * The path decides, not the kind. A source without one gives "export", which has to match the
 * value of the first option in the Video list.
 */
const sourceValue = (source: { kind: string; path?: string }) => source.path ?? "export"
const titled = ({ id, title }: { id: string; title: string }) => ({ value: id, label: title })
/**
 * Used both to decide whether the group is drawn and to fill it, so a project whose records are
 * all deleted shows no empty heading.
 */
const isKept = ({ status }: { status: string }) => status !== "deleted"

function playlistOptions(playlists: readonly { id: string; title: string }[], chosen: string | undefined) {
  // No choice is not a lost one. An empty list does make a chosen id count as lost, which also
  // happens while the channel's options are not loaded.
  const isLost = chosen !== undefined && !playlists.some(({ id }) => id === chosen)
  // Keeps an entry for a chosen id that is not in the list, so the Select still has an option for
  // its value and the draft is not changed. With playlists A and B and C chosen, the result is
  // None, A, B and the extra entry for C.
  return [
    { value: "", label: "None" },
    ...playlists.map(titled),
    ...(isLost ? [{ value: chosen, label: "A playlist not found" }] : []),
  ]
}
