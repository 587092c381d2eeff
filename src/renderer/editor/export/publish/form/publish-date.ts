import { createSignal } from "solid-js"
import type { Answered } from "../../../../../main/ipc/channels"
import type { Plan } from "../../../../../shared/plan/plan"
import { addDays, DEFAULT_PUBLISH_TIME, planDay } from "../../../../../shared/plan/publish-date"
import type { YouTubeDraft } from "../../../../../shared/publish/draft"
import {
  effectiveDraft,
  localAt,
  localIso,
  publishInstant,
  resolveSchedule,
  type Schedule,
  scheduleLabel,
} from "../../../../../shared/publish/schedule"
import type { Main } from "../../../project/main"
import type { Picture } from "../../../project/picture/picture"
import { ask } from "../../../ui/dialog/ask"
import { errText } from "../../../ui/toast"

/** When a video goes public: at the project's own publish date, unless the person publishes now. */
export interface PublishDate {
  publishTime(): string
  /** The project's date is that of another video, so a date that is chosen here is this one's own. */
  isBeside(): boolean
  hasOwnDate(): boolean
  schedule(): Schedule
  setWhen(when: Schedule["mode"]): Promise<void>
  setSchedule(day: string, time: string, how?: { remember?: boolean; reopen?: boolean }): Promise<void>
}

interface DateParts {
  id: string
  main: Main
  /** Where all scenes of the project are. */
  picture: Picture
  scene: string
  draft(): YouTubeDraft
  change(patch: Partial<YouTubeDraft>): void
  /** Whether YouTube holds back a video of the scene until its time. */
  waits(): boolean
  /** Another date is on its way to the project. */
  onChange(): void
  fail(sentence: string): void
}

export function createPublishDate({ id, main, picture, scene, draft, change, waits, onChange, fail }: DateParts) {
  const [plan, setPlan] = createSignal<Partial<Answered<"publish:schedule">> & { plan: Plan }>({ plan: {} })
  /** The first click may come before the plan: without it the project would get a date that nobody chose. */
  let known: Promise<boolean> | undefined
  const load = async () => {
    known = main.invoke("publish:schedule", id, scene).then(
      (now) => Boolean(setPlan(now)),
      (failure) => {
        fail(`Could not read the publish date: ${errText(failure)}`)
        return false
      },
    )
    await known
  }
  const schedule = () => resolveSchedule(draft(), plan().plan, plan().publishTime)
  const publishTime = () => plan().publishTime ?? DEFAULT_PUBLISH_TIME
  main.on("project:list-changed", load)

  async function setSchedule(day: string, time: string, how: { remember?: boolean; reopen?: boolean } = {}) {
    if (!(await (known ?? load().then(() => known)))) return
    const { remember = false, reopen = false } = how
    const publishAt = localIso(localAt(day, time))
    setPlan((now) => ({
      ...now,
      plan: { ...now.plan, publishAt, ...(reopen && { stage: "ready" as const }) },
      publishTime: remember ? time : now.publishTime,
    }))
    onChange()
    try {
      const scenes = picture
        .mount()
        ?.world.scenes()
        .flatMap((scene) => scene.id ?? [])
      await main.invoke("publish:set-schedule", id, publishAt, remember ? time : undefined, reopen, scene, scenes)
    } catch (failure) {
      fail(`Could not change the publish date: ${errText(failure)}`)
    }
    await load()
  }

  /** Who was to see it before the person chose to publish now. */
  let before: YouTubeDraft["visibility"] | undefined

  async function setWhen(when: Schedule["mode"]): Promise<void> {
    if (!(await (known ?? load().then(() => known)))) return
    if (when === "now") {
      const { visibility } = draft()
      before = visibility
      // What waits was to be seen by everybody.
      const next = waits() ? "public" : visibility === "scheduled" ? "private" : visibility
      change({ publishNow: true, visibility: next })
      return
    }
    const back = before === undefined ? {} : { visibility: before }
    before = undefined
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
      change({ publishNow: undefined, ...back })
      await setSchedule(tomorrow, publishTime(), { reopen: true })
      return
    }
    change({ publishNow: undefined, ...back })
    if (schedule().at === undefined) await setSchedule(tomorrow, publishTime())
  }

  return {
    publishTime,
    isBeside: () => plan().isBeside === true,
    hasOwnDate: () => plan().hasOwnDate === true,
    schedule,
    setWhen,
    setSchedule,
    load,
    /** The draft as it goes out, with its date. */
    datedDraft: () => effectiveDraft(draft(), plan().plan, plan().publishTime),
  }
}

const dayLabel = (at: number) =>
  new Intl.DateTimeFormat(undefined, { weekday: "short", day: "numeric", month: "short", year: "numeric" }).format(at)
