/*
 * Joins the parts of one scene's YouTube form into a single object: the kept draft, the thumbnail,
 * the source of the film and the publish date. The parts share the draft and report changes and
 * failures back, which end up in one set of touched fields and one error. reload fills them all,
 * and events from the main process refresh the parts they concern. publish looks up what is in the
 * way, asks once, saves the draft and starts the job.
 */
import { type Accessor, createRoot, createSignal } from "solid-js"
import {
  checkYouTubeDraft,
  checkYouTubeFile,
  type MediaFacts,
  type Problem,
} from "../../../../../shared/publish/checks"
import { type Credit, creditProblems, missingCredits, withCredits } from "../../../../../shared/publish/credits"
import type { PublishRecord } from "../../../../../shared/publish/job"
import { scheduleLabel, waitingVideo } from "../../../../../shared/publish/schedule"
import type { EditorProject } from "../../../project/editor-project"
import { ask } from "../../../ui/dialog/ask"
import { errText, notify } from "../../../ui/toast"
import type { ExportForm } from "../../form/export-form"
import { createKeptForms } from "../../kept-forms"
import { isPublishing, publishing } from "../account/accounts"
import { createFilmSource, type FilmSource } from "./film-source"
import { createKeptDraft, type KeptDraft } from "./kept-draft"
import { createThumbnail } from "./kept-thumbnail"
import { createPublishDate, type PublishDate } from "./publish-date"
import { publishQuestion } from "./publish-question"

/** What one scene's video is published with, and how that stands. */
export interface YouTubeForm extends KeptDraft, FilmSource, PublishDate {
  /** The picture as data. */
  thumbnail: Accessor<string | null>
  isStarting: Accessor<boolean>
  isMoving: Accessor<boolean>
  error: Accessor<string | null>
  records: Accessor<readonly PublishRecord[]>
  waiting(now?: number): PublishRecord | undefined
  isOnOtherChannel(video: PublishRecord): boolean
  /** All that speaks against the publish, with the facts of the file that the export would write. */
  problems(facts: MediaFacts | null): Problem[]
  /** A field that nobody touched isn't blamed yet. */
  shows(problem: Problem): boolean
  reload(how?: { isFromAgent?: boolean; isShort?: boolean }): Promise<void>
  chooseThumbnail(): Promise<void>
  /** Keeps a frame of the film beside it, as the thumbnail. */
  keepFrame(take: () => { name: string; image: Uint8Array } | null): Promise<void>
  moveWaiting(): Promise<void>
  /** Marks what is wrong; true when nothing stands in the way. */
  isReady(facts: MediaFacts | null): boolean
  /** Credits that the film's files ask for and that the description doesn't give. */
  missingCredits(): Credit[]
  addCredits(): void
  /** Asks once about all that will come of it; what is confirmed is in the queue at once, whatever page is shown then. */
  publish(film: Pick<ExportForm, "path" | "checkOffline">): Promise<void>
}

/**
 * Holds the forms by project and scene outside of any component, so savePublishForms can reach
 * them when no page shows them.
 */
const kept = createKeptForms<YouTubeForm>()

/** What was typed a moment ago counts, too. */
export const savePublishForms = () => Promise.all(kept.all().map((form) => form.save()))

/**
 * createRoot gives the form an owner of its own. Otherwise what Solid ties to the component that
 * first asks would be disposed when that component goes.
 */
export const youtubeFormOf = (project: EditorProject, scene: string): YouTubeForm =>
  kept(project, scene, () => createRoot(() => createYouTubeForm(project, scene)))

export function createYouTubeForm(
  { id, main, picture }: Pick<EditorProject, "id" | "main" | "picture">,
  scene: string,
): YouTubeForm {
  const [isStarting, setStarting] = createSignal(false)
  const [isMoving, setMoving] = createSignal(false)
  const [error, setError] = createSignal<string | null>(null)
  const [touched, setTouched] = createSignal<ReadonlySet<string>>(new Set())
  const [isAttempted, setAttempted] = createSignal(false)
  const [records, setRecords] = createSignal<readonly PublishRecord[]>([])
  const [credits, setCredits] = createSignal<readonly Credit[]>([])
  const waiting = (now = Date.now()) => waitingVideo(records(), now, scene)
  const jobs = publishing(main)
  // Already resolved, so a first draft made before any reload has nothing to wait for.
  let credited = Promise.resolve()
  let isShort = false

  const clearError = () => void setError(null)
  // Makes a new set, because a signal given the same one again would not tell anybody.
  const touch = (...fields: string[]) => setTouched((now) => new Set([...now, ...fields]))
  const noteChange = (fields: readonly string[]) => {
    touch(...fields)
    clearError()
  }
  // The thumbnail is created further down and needs `draft` and `change` from here, so it is
  // reached through a function that runs later.
  const text = createKeptDraft({
    ...{ id, main, scene, showThumbnail: () => thumbnail.show(), onChange: noteChange, fail: setError },
    async first() {
      const draft = await main.invoke("publish:first-draft", id, scene, isShort)
      // reload starts the credits before the draft. Without this wait a new description could be
      // written before they are in, and lack them.
      await credited
      return { ...draft, description: withCredits(draft.description, credits()) }
    },
  })
  const { draft, change, save } = text
  const thumbnail = createThumbnail({ id, main, draft, change, fail: setError })
  const film = createFilmSource(id, main, scene, clearError)
  const date = createPublishDate({
    ...{ id, main, picture, scene, draft, change, onChange: () => noteChange(["publishAt"]), fail: setError },
    waits: () => waiting() !== undefined,
  })
  const { schedule } = date
  // The messages add a full stop of their own, so one at the end of the failure is cut off.
  const reason = (failure: unknown) => errText(failure).replace(/\.$/, "")
  // A failed load keeps the records that were there and says nothing.
  const loadRecords = () => main.invoke("publish:records", id).then(setRecords, () => {})
  main.on("publish:draft-changed", (project, changed) => {
    if (project === id && changed === scene) void reload({ isFromAgent: true })
  })
  // Goes by project and not by scene, as the records are those of the whole project. Other states
  // than "done" change nothing here.
  main.on("publish:update", ({ projectId, state }) => {
    if (projectId !== id || state !== "done") return
    void loadRecords()
    void date.load()
  })

  async function reload(how: { isFromAgent?: boolean; isShort?: boolean } = {}): Promise<void> {
    const { isFromAgent = false } = how
    // A reload that doesn't say keeps the last answer, so one set off by an agent's change doesn't
    // turn a short back into a long video.
    isShort = how.isShort ?? isShort
    void date.load()
    void loadRecords()
    void film.checkFilm()
    // Set before text.reload, which may call `first` and wait on it. A failure is swallowed, so
    // missing credits don't stop the draft from loading.
    credited = main.invoke("publish:credits", id, scene).then(
      (owed) => void setCredits(owed),
      () => {},
    )
    await text.reload(isFromAgent)
    // Comes after the reload, so that what the agent wrote is blamed at once, though nobody typed
    // in these fields.
    if (isFromAgent) touch("title", "description", "tags", "publishAt")
  }

  function problems(facts: MediaFacts | null): Problem[] {
    const ofExport = facts ? checkYouTubeFile(facts) : []
    // A chosen file is judged by its own check, and has no problems until that check is there. An
    // export is judged by the facts passed in, where null gives none.
    return [
      ...(film.source().kind === "file" ? (film.check()?.problems ?? []) : ofExport),
      ...checkYouTubeDraft(date.datedDraft(), Date.now()),
      ...creditProblems(draft().description, credits()),
      ...thumbnail.problems(),
    ]
  }

  // The order counts: the members below replace those of the parts with the same name, such as the
  // draft's own reload, which loads less than the one here.
  return {
    ...text,
    ...film,
    ...date,
    ...{ thumbnail: thumbnail.image, isStarting, isMoving, error, records, waiting, problems, reload },
    // False for every video while no account is connected. publishQuestion differs there: without
    // a channel it treats each held video as one on another channel.
    isOnOtherChannel: ({ account }) => jobs.account() !== undefined && account.id !== jobs.account()?.profile.id,
    chooseThumbnail: thumbnail.choose,
    keepFrame: thumbnail.keepFrame,
    shows({ field, level }) {
      // Warnings and problems with the file or thumbnail show at once. The other fields wait until
      // they are touched or a publish was tried, except for the date, which shows as soon as a
      // time is set.
      if (level === "warning" || field === "file" || field === "thumbnail" || isAttempted() || touched().has(field))
        return true
      return field === "publishAt" && schedule().at !== undefined
    },
    isReady(facts) {
      const isWrong = problems(facts).some(({ level }) => level === "error")
      // Not a plain query: a failed check brings out the errors of untouched fields too. Warnings
      // don't count as wrong.
      if (isWrong) setAttempted(true)
      return !isWrong
    },
    async moveWaiting() {
      const video = waiting()
      if (!video) return
      setMoving(true)
      setError(null)
      try {
        // Sends no time, just the video's id; the one that is shown comes from the answer.
        const { title, publishAt } = await main.invoke("publish:reschedule", id, video.postId)
        notify(`"${title}" now goes public on ${scheduleLabel(Date.parse(publishAt!))}`)
      } catch (failure) {
        setError(`The time did not move: ${reason(failure)}.`)
      }
      setMoving(false)
      // Runs after a failure as well, so the page shows what really stands afterwards.
      await Promise.all([loadRecords(), date.load()])
    },
    missingCredits: () => missingCredits(draft().description, credits()),
    addCredits: () => change({ description: withCredits(draft().description, credits()) }),
    async publish({ path, checkOffline }) {
      // Together with setStarting, which runs before the first wait, this keeps a double click
      // from starting two jobs.
      if (isStarting()) return
      setError(null)
      setStarting(true)
      try {
        const file = film.chosenFile()
        const [held, offline] = await Promise.all([
          main.invoke("publish:held", id, scene, file),
          // A file may have moved since the page was opened.
          file ? [] : checkOffline(),
        ])
        void loadRecords()
        // Found before the question, which has to mention it.
        const under = jobs.jobsOf(id).find((job) => job.sceneId === scene && isPublishing(job))
        const channel = jobs.account()?.profile.id
        const { visibility } = draft()
        // What is there already goes out as it is, and keeps its link.
        const isNow = schedule().mode === "now"
        // Exists in "now" mode alone, for a held video of this very cut on the connected channel.
        // The publish then changes that video, and a job under way is left out of the question, as
        // no second video comes of it.
        const there = held.find((video) => isNow && video.isThisCut && video.account.id === channel)
        const question = publishQuestion({
          ...{ schedule: schedule(), channel, held, there, visibility, offline },
          under: there ? undefined : under,
        })
        // Saying no still passes through `finally`, so the form can be used again.
        if (question && !(await ask(question))) return
        text.saveSoon()
        // Awaited before the job starts, so the last letters typed are saved first.
        await save()
        // The `replace` list uses the filter that publishQuestion words its warning from, so what
        // was confirmed is what gets deleted. Leaving out `there` matters: that video is passed as
        // `video` and has to survive. allowOffline is true just when media were missing, and by
        // then the question has told of them.
        const job = await main.invoke("publish:start", {
          ...{ projectId: id, sceneId: scene, platform: "youtube", draft: draft() },
          ...(file ? { file } : { film: { path: path(), allowOffline: offline.length > 0 } }),
          replace: held.filter((video) => video.account.id === channel && video !== there).map(({ postId }) => postId),
          ...(there && { video: there.postId }),
        })
        // Reached when the start went through: untouched fields are no longer blamed.
        setAttempted(false)
        // An exported film is noted with its job, so that its file can become the source once the
        // job is done; a file chosen by hand is the source already.
        if (!file) await film.noteSent(job)
      } catch (failure) {
        setError(`The publish did not start: ${reason(failure)}.`)
      } finally {
        setStarting(false)
      }
    },
  }
}
