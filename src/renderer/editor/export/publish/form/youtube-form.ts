import { type Accessor, createRoot, createSignal } from "solid-js"
import type { Answered } from "../../../../../main/ipc/channels"
import type { Plan } from "../../../../../shared/plan/plan"
import { addDays, DEFAULT_PUBLISH_TIME, planDay } from "../../../../../shared/plan/publish-date"
import {
  checkYouTubeDraft,
  checkYouTubeFile,
  type MediaFacts,
  type Problem,
} from "../../../../../shared/publish/checks"
import { type Credit, creditProblems, missingCredits, withCredits } from "../../../../../shared/publish/credits"
import { DEFAULT_YOUTUBE_DRAFT, type YouTubeDraft } from "../../../../../shared/publish/draft"
import type { PublishRecord } from "../../../../../shared/publish/job"
import {
  effectiveDraft,
  localAt,
  localIso,
  publishInstant,
  resolveSchedule,
  type Schedule,
  scheduleLabel,
  waitingVideo,
} from "../../../../../shared/publish/schedule"
import type { EditorProject } from "../../../project/editor-project"
import type { Main } from "../../../project/main"
import { ask } from "../../../ui/dialog/ask"
import { errText, notify } from "../../../ui/toast"
import type { ExportForm } from "../../form/export-form"
import { createKeptForms } from "../../kept-forms"
import { isPublishing, publishing } from "../account/accounts"
import { publishQuestion } from "./publish-question"

const SAVE_AFTER_MS = 400

/** What goes out: the scene as it is exported now, or a file that is there. */
export type Source = { kind: "export" } | { kind: "file"; path: string }

type FileCheck = Answered<"publish:check-file">

/**
 * What one scene's video is published with. It lies in the project, where agents fill it in, too. Its time is the
 * project's own publish date, unless the person publishes now.
 */
export interface YouTubeForm {
  /** Before that, letters would be typed over what the project keeps. */
  isRead: Accessor<boolean>
  draft: Accessor<YouTubeDraft>
  source: Accessor<Source>
  check: Accessor<FileCheck | null>
  /** The picture as data. */
  thumbnail: Accessor<string | null>
  isStarting: Accessor<boolean>
  isMoving: Accessor<boolean>
  error: Accessor<string | null>
  /** An agent filled it in, and nobody changed it since. */
  isSuggested: Accessor<boolean>
  records: Accessor<readonly PublishRecord[]>
  publishTime(): string
  /** The project's date is that of another video, so a date that is chosen here is this one's own. */
  isBeside(): boolean
  hasOwnDate(): boolean
  schedule(): Schedule
  waiting(now?: number): PublishRecord | undefined
  isOnOtherChannel(video: PublishRecord): boolean
  /** All that speaks against the publish, with the facts of the file that the export would write. */
  problems(facts: MediaFacts | null): Problem[]
  /** A field that nobody touched isn't blamed yet. */
  shows(problem: Problem): boolean
  reload(how?: { isFromAgent?: boolean; isShort?: boolean }): Promise<void>
  change(patch: Partial<YouTubeDraft>): void
  save(): Promise<void>
  setSource(source: Source): void
  /** Asks for a file that is published as it is. */
  chooseFile(): Promise<void>
  chooseThumbnail(): Promise<void>
  /** Keeps a frame of the film beside it, as the thumbnail. */
  keepFrame(take: () => { name: string; image: Uint8Array } | null): Promise<void>
  setWhen(when: Schedule["mode"]): Promise<void>
  setSchedule(day: string, time: string, how?: { remember?: boolean; reopen?: boolean }): Promise<void>
  moveWaiting(): Promise<void>
  /** Marks what is wrong; true when nothing stands in the way. */
  isReady(facts: MediaFacts | null): boolean
  /** Credits that the film's files ask for and that the description doesn't give. */
  missingCredits(): Credit[]
  addCredits(): void
  /** Asks once about all that will come of it; what is confirmed is in the queue at once, whatever page is shown then. */
  publish(film: Pick<ExportForm, "path" | "checkOffline">): Promise<void>
}

const kept = createKeptForms<YouTubeForm>()

/** What was typed a moment ago counts, too. */
export const savePublishForms = () => Promise.all(kept.all().map((form) => form.save()))

export const youtubeFormOf = (project: EditorProject, scene: string): YouTubeForm =>
  kept(project, scene, () => createRoot(() => createYouTubeForm(project, scene)))

interface FormProject {
  id: string
  main: Main
  /** Where all its scenes are. */
  mount: EditorProject["mount"]
}

export function createYouTubeForm({ id, main, mount }: FormProject, scene: string): YouTubeForm {
  const [isRead, setRead] = createSignal(false)
  const [draft, setDraft] = createSignal<YouTubeDraft>(DEFAULT_YOUTUBE_DRAFT)
  const [source, setSource] = createSignal<Source>({ kind: "export" })
  const [check, setCheck] = createSignal<FileCheck | null>(null)
  const [thumbnail, setThumbnail] = createSignal<string | null>(null)
  const [thumbnailProblems, setThumbnailProblems] = createSignal<readonly Problem[]>([])
  const [isStarting, setStarting] = createSignal(false)
  const [isMoving, setMoving] = createSignal(false)
  const [error, setError] = createSignal<string | null>(null)
  const [isSuggested, setSuggested] = createSignal(false)
  const [touched, setTouched] = createSignal<ReadonlySet<string>>(new Set())
  const [isAttempted, setAttempted] = createSignal(false)
  const [records, setRecords] = createSignal<readonly PublishRecord[]>([])
  const [plan, setPlan] = createSignal<Partial<Answered<"publish:schedule">> & { plan: Plan }>({ plan: {} })
  const [credits, setCredits] = createSignal<readonly Credit[]>([])
  const jobs = publishing(main)
  let saving: ReturnType<typeof setTimeout> | undefined
  let checks = 0
  /** Reads and saves, one after another. */
  let saved = Promise.resolve()
  let stored = DEFAULT_YOUTUBE_DRAFT
  let isShort = false
  /** Its export's file is what a second Publish sends, once the file is whole and for as long as it is the film. */
  let exporting: string | undefined
  let exported: string | undefined

  const touch = (...fields: string[]) => setTouched((now) => new Set([...now, ...fields]))
  const schedule = () => resolveSchedule(draft(), plan().plan, plan().publishTime)
  const publishTime = () => plan().publishTime ?? DEFAULT_PUBLISH_TIME
  const waiting = (now = Date.now()) => waitingVideo(records(), now, scene)
  const reason = (failure: unknown) => errText(failure).replace(/\.$/, "")

  const loadPlan = () => main.invoke("publish:schedule", id, scene).then(setPlan, () => {})
  const loadRecords = () => main.invoke("publish:records", id).then(setRecords, () => {})

  async function loadThumbnail(): Promise<void> {
    const name = draft().thumbnail
    const [image, problems] = name
      ? await Promise.all([
          main.invoke("publish:image", id, name).catch(() => null),
          main.invoke("publish:check-thumbnail", id, name).catch(() => []),
        ])
      : [null, []]
    if (draft().thumbnail !== name) return
    setThumbnail(image)
    setThumbnailProblems(problems)
  }

  const loadCredits = () =>
    main.invoke("publish:credits", id, scene).then(
      (owed) => void setCredits(owed),
      () => {},
    )

  async function reload(how: { isFromAgent?: boolean; isShort?: boolean } = {}): Promise<void> {
    const { isFromAgent = false } = how
    isShort = how.isShort ?? isShort
    void loadPlan()
    void loadRecords()
    void checkFilm()
    const credited = loadCredits()
    if (isFromAgent) drop()
    else void save()
    saved = saved.then(() => read(isFromAgent, credited))
    await saved
  }

  async function read(isFromAgent: boolean, credited: Promise<void>): Promise<void> {
    try {
      const now = (await main.invoke("publish:draft", id, scene)) ?? (await firstDraft(credited))
      // What an agent just wrote wins over letters that were not saved yet. In all other fields they stay.
      const typed = typedBeside(draft(), stored, now)
      stored = now
      setDraft({ ...now, ...typed })
      if (Object.keys(typed).length > 0) saveSoon()
      setRead(true)
      setSuggested(isFromAgent)
      if (isFromAgent) touch("title", "description", "tags", "publishAt")
      await loadThumbnail()
    } catch (failure) {
      setError(`Could not read the publish details: ${errText(failure)}`)
    }
  }

  async function firstDraft(credited: Promise<void>): Promise<YouTubeDraft> {
    const draft = await main.invoke("publish:first-draft", id, scene, isShort)
    await credited
    return { ...draft, description: withCredits(draft.description, credits()) }
  }

  function drop(): void {
    clearTimeout(saving)
    saving = undefined
  }

  function save(): Promise<void> {
    if (saving === undefined) return saved
    drop()
    saved = saved
      .then(async () => {
        const now = draft()
        await main.invoke("publish:draft", id, scene, now)
        stored = now
      })
      .catch((failure) => void setError(`Could not keep the publish details: ${errText(failure)}`))
    return saved
  }

  function change(patch: Partial<YouTubeDraft>): void {
    setDraft((now) => ({ ...now, ...patch }))
    setSuggested(false)
    touch(...Object.keys(patch))
    setError(null)
    if ("thumbnail" in patch) void loadThumbnail()
    saveSoon()
  }

  function saveSoon(): void {
    drop()
    saving = setTimeout(save, SAVE_AFTER_MS)
  }

  async function setSchedule(day: string, time: string, how: { remember?: boolean; reopen?: boolean } = {}) {
    const { remember = false, reopen = false } = how
    const publishAt = localIso(localAt(day, time))
    setPlan((now) => ({
      ...now,
      plan: { ...now.plan, publishAt, ...(reopen && { stage: "ready" as const }) },
      publishTime: remember ? time : now.publishTime,
    }))
    touch("publishAt")
    setError(null)
    try {
      const scenes = mount()
        ?.world.scenes()
        .flatMap((scene) => scene.id ?? [])
      await main.invoke("publish:set-schedule", id, publishAt, remember ? time : undefined, reopen, scene, scenes)
    } catch (failure) {
      setError(`Could not change the publish date: ${errText(failure)}`)
    }
    await loadPlan()
  }

  async function setWhen(when: Schedule["mode"]): Promise<void> {
    if (when === "now") {
      const { visibility } = draft()
      change({ publishNow: true, visibility: visibility === "scheduled" ? "private" : visibility })
      return
    }
    const tomorrow = addDays(planDay(localIso(Date.now()))!, 1)
    const { stage, publishAt } = plan().plan
    if (stage === "published") {
      const out = publishInstant(publishAt)
      const went = out === undefined ? "" : ` (${publishAt!.includes("T") ? scheduleLabel(out) : dayLabel(out)})`
      const isMeant = await ask({
        title: "Schedule another video?",
        body: `This project is published${went}. Scheduling another video makes tomorrow at ${publishTime()} its publish date, which you can change, and moves the project back to Ready until the upload is scheduled.`,
        confirm: "Schedule",
      })
      if (!isMeant) return
      change({ publishNow: undefined })
      await setSchedule(tomorrow, publishTime(), { reopen: true })
      return
    }
    change({ publishNow: undefined })
    if (schedule().at === undefined) await setSchedule(tomorrow, publishTime())
  }

  async function checkFile(): Promise<void> {
    const mine = ++checks
    const chosen = source()
    setCheck(null)
    if (chosen.kind === "export") return
    const found = await main.invoke("publish:check-file", id, chosen.path).catch((failure): FileCheck => {
      return { facts: null, problems: [{ field: "file", level: "error", message: errText(failure) }], published: [] }
    })
    if (mine === checks) setCheck(found)
  }

  function changeSource(next: Source): void {
    setSource(next)
    setError(null)
    void checkFile()
  }

  function chooseSource(next: Source): void {
    exported = undefined
    changeSource(next)
  }

  function problems(facts: MediaFacts | null): Problem[] {
    const ofExport = facts ? checkYouTubeFile(facts) : []
    return [
      ...(source().kind === "file" ? (check()?.problems ?? []) : ofExport),
      ...checkYouTubeDraft(effectiveDraft(draft(), plan().plan, plan().publishTime), Date.now()),
      ...creditProblems(draft().description, credits()),
      ...thumbnailProblems(),
    ]
  }

  main.on("publish:draft-changed", (project, changed) => {
    if (project === id && changed === scene) void reload({ isFromAgent: true })
  })
  main.on("project:list-changed", loadPlan)
  main.on("publish:update", (job) => {
    if (job.projectId === id && job.state === "done") {
      void loadRecords()
      void loadPlan()
      void checkFile()
    }
    if (job.id === exporting && !job.exportJobId) void takeFilm(job.file)
  })

  async function takeFilm(file: string): Promise<void> {
    exporting = undefined
    if (source().kind === "file") return
    exported = file
    changeSource({ kind: "file", path: file })
    await checkFilm()
  }

  /** Whoever went on editing publishes the new cut, also where only a file of it is another one. */
  async function checkFilm(): Promise<void> {
    const isChosen = () => {
      const chosen = source()
      return chosen.kind === "file" && chosen.path === exported
    }
    if (!isChosen()) return
    const film = await main.invoke("publish:current-film", id, scene).catch(() => null)
    if (film !== exported && isChosen()) changeSource({ kind: "export" })
  }
  const checkOurs = (project: string) => project === id && checkFilm()
  main.on("project:changed", checkOurs)
  main.on("project:assets-changed", checkOurs)
  main.on("project:asset-library-changed", checkFilm)

  return {
    ...{ isRead, draft, source, check, thumbnail, isStarting, isMoving, error, isSuggested, records, publishTime },
    isBeside: () => plan().isBeside === true,
    hasOwnDate: () => plan().hasOwnDate === true,
    isOnOtherChannel: ({ account }) => jobs.account() !== undefined && account.id !== jobs.account()?.profile.id,
    ...{ schedule, waiting, problems, reload, change, save, setWhen, setSchedule },
    setSource: chooseSource,
    async chooseFile() {
      const path = await main.invoke("publish:pick-video", id).catch(() => null)
      if (path) chooseSource({ kind: "file", path })
    },
    async chooseThumbnail() {
      const image = await main.invoke("publish:pick-thumbnail", id).catch(() => null)
      if (image) change({ thumbnail: image })
    },
    async keepFrame(take) {
      try {
        const frame = take()
        if (frame) change({ thumbnail: await main.invoke("publish:save-frame", id, frame.name, frame.image) })
      } catch (failure) {
        setError(`Could not save the frame: ${errText(failure)}`)
      }
    },
    shows({ field, level }) {
      if (level === "warning" || field === "file" || field === "thumbnail" || isAttempted() || touched().has(field))
        return true
      return field === "publishAt" && schedule().at !== undefined
    },
    isReady(facts) {
      const isWrong = problems(facts).some(({ level }) => level === "error")
      if (isWrong) setAttempted(true)
      return !isWrong
    },
    async moveWaiting() {
      const video = waiting()
      if (!video) return
      setMoving(true)
      setError(null)
      try {
        const { title, publishAt } = await main.invoke("publish:reschedule", id, video.postId)
        notify(`"${title}" now goes public on ${scheduleLabel(Date.parse(publishAt!))}`)
      } catch (failure) {
        setError(`The time did not move: ${reason(failure)}.`)
      }
      setMoving(false)
      await Promise.all([loadRecords(), loadPlan()])
    },
    missingCredits: () => missingCredits(draft().description, credits()),
    addCredits: () => change({ description: withCredits(draft().description, credits()) }),
    async publish(film) {
      if (isStarting()) return
      setError(null)
      setStarting(true)
      try {
        const chosen = source()
        const file = chosen.kind === "file" && chosen.path !== exported ? chosen.path : undefined
        const [held, offline] = await Promise.all([
          main.invoke("publish:held", id, scene),
          // A file may have moved since the page was opened.
          file ? [] : film.checkOffline(),
        ])
        void loadRecords()
        const under = jobs.jobsOf(id).find((job) => job.sceneId === scene && isPublishing(job))
        const channel = jobs.account()?.profile.id
        const question = publishQuestion({ schedule: schedule(), channel, under, held, offline })
        if (question && !(await ask(question))) return
        saveSoon()
        await save()
        const job = await main.invoke("publish:start", {
          ...{ projectId: id, sceneId: scene, platform: "youtube", draft: draft() },
          ...(file ? { file } : { film: { path: film.path(), allowOffline: offline.length > 0 } }),
          replace: held.filter(({ account }) => account.id === channel).map(({ postId }) => postId),
        })
        setAttempted(false)
        if (file) return
        if (job.exportJobId) exporting = job.id
        else await takeFilm(job.file)
      } catch (failure) {
        setError(`The publish did not start: ${reason(failure)}.`)
      } finally {
        setStarting(false)
      }
    },
  }
}

export const dayLabel = (at: number) =>
  new Intl.DateTimeFormat(undefined, { weekday: "short", day: "numeric", month: "short", year: "numeric" }).format(at)

/** The fields that were typed in since they were stored, and that nobody else has written since. */
function typedBeside(typed: YouTubeDraft, stored: YouTubeDraft, now: YouTubeDraft): Partial<YouTubeDraft> {
  const isSame = (one: YouTubeDraft, other: YouTubeDraft, field: keyof YouTubeDraft) =>
    JSON.stringify(one[field]) === JSON.stringify(other[field])
  const fields = Object.keys(typed) as (keyof YouTubeDraft)[]
  const own = fields.filter((field) => !isSame(typed, stored, field) && isSame(now, stored, field))
  return Object.fromEntries(own.map((field) => [field, typed[field]]))
}
