import type { Plan, PlanPatch } from "../../../shared/plan/plan"
import { heldVideo, isOut, isScheduled, localIso, publishInstant } from "../../../shared/publish/schedule"
import { ifUnreadable } from "../../files/if-missing"
import { serial } from "../../files/serial"
import { youtubeDraftsOf } from "../drafts"
import { listedPublished, type Published, recordsOf, saveVideoDates, videoDatesOf } from "../records"
import { datesNow, firstOf, planFor, type VideoDates, without } from "./video-dates"

// When each video of a project goes out. The person says it in the form of its scene, or of the project as a whole; the
// service tells what became of it.

export interface DateUses {
  dir(projectId: string): string
  plan(projectId: string): Promise<Plan | undefined>
  setPlan(projectId: string, patch: PlanPatch): Promise<unknown>
  /** The time of day at which a date alone goes out. */
  publishTime(projectId: string): Promise<string>
  /** Hears of dates that the project's own plan doesn't tell of. */
  datesChanged?(): void
}

/** What became of a video: it waits for a moment, is public since one, went up without one, or is no more. */
export type Fate = { waits: string; said?: string } | { isOutSince: string } | "undated" | "gone"

/** The project's plan as it holds for one scene's video, which may have a date of its own. */
export async function videoPlan(uses: DateUses, projectId: string, scene = "") {
  const { plan, dates, publishTime } = await read(uses, projectId)
  const records = await recordsOf(uses.dir(projectId))
  const own = planFor(scene, plan, dates, records)
  // Whatever is chosen for it, the project's date stays.
  const isBeside = plan.stage === "published" ? own !== plan : (firstOf(dates) ?? scene) !== scene
  return { plan: own, publishTime, isBeside, hasOwnDate: isBeside && scene in dates }
}

/** The moment that is said for a scene's video by now. */
export async function saidDate(uses: DateUses, projectId: string, scene?: string): Promise<string | undefined> {
  const { plan, publishTime } = await videoPlan(uses, projectId, scene)
  const at = plan.stage === "published" ? undefined : publishInstant(plan.publishAt, publishTime)
  return at === undefined ? undefined : localIso(at)
}

/** The person chose another date for a scene's video. `scenes` are all that the project has. */
export function sayDate(
  uses: DateUses,
  projectId: string,
  scene: string,
  publishAt: string,
  { scenes = [], reopen = false }: { scenes?: readonly string[]; reopen?: boolean } = {},
): Promise<void> {
  return inTurn(projectId, async () => {
    const now = await read(uses, projectId)
    const dir = uses.dir(projectId)
    const [drafts, records] = await Promise.all([youtubeDraftsOf(dir), recordsOf(dir)])
    const hasGone = (id: string) => records.some((record) => record.sceneId === id && isOut(record))
    const isHeld = (id: string) => records.some((record) => record.sceneId === id && isScheduled(record))
    const standing = Object.entries(now.dates).filter(
      ([id]) => scenes.length === 0 || scenes.includes(id) || isHeld(id),
    )
    // The other videos were to go out at the project's date, and still are when this one gets its own.
    const at = now.plan.stage === "published" ? undefined : publishInstant(now.plan.publishAt, now.publishTime)
    const others = scenes.filter((id) => id !== scene && drafts[id]?.title && !drafts[id].publishNow && !hasGone(id))
    const kept = at === undefined ? [] : others.map((id) => [id, localIso(at)])
    const known = { ...Object.fromEntries([...standing, ...kept]), ...Object.fromEntries(standing) }
    const own = { [scene]: localIso(publishInstant(publishAt, now.publishTime)!) }
    // Whoever opens a project again that was out gives it this date.
    const dates = reopen ? { ...own, ...without(known, scene) } : { ...known, ...own }
    await write(uses, projectId, now, dates, reopen ? { stage: "ready" } : {})
  })
}

/** Has the project's dates and stage follow what became of a scene's video. */
export function followVideo(uses: DateUses, projectId: string, scene: string | undefined, fate: Fate): Promise<void> {
  return inTurn(projectId, async () => {
    const now = await read(uses, projectId)
    const { plan, dates, publishTime } = now
    const id = scene ?? ""
    const isOut = plan.stage === "published"
    if (typeof fate === "object" && "waits" in fate) {
      const { waits, said } = fate
      const wanted = publishInstant(planFor(id, plan, dates).publishAt, publishTime)
      // Whoever chose another date meanwhile has that one moved to next.
      const isMoved = said !== undefined && wanted !== undefined && wanted !== Date.parse(said)
      return write(
        uses,
        projectId,
        now,
        isMoved ? dates : { ...dates, [id]: waits },
        isOut ? {} : { stage: "scheduled" },
      )
    }
    const others = without(dates, id)
    if (typeof fate === "object") {
      // Beside a first video that is still to come, another one says nothing of the project.
      const isFirst = firstOf(dates) === id || firstOf(others) === undefined
      const out = isOut || !isFirst ? {} : ({ stage: "published", publishAt: fate.isOutSince } as const)
      return write(uses, projectId, now, others, out)
    }
    // Whoever published now, and not on the project's date, has no such date to come.
    const isToCome = !isOut && (publishInstant(plan.publishAt, publishTime) ?? 0) > Date.now()
    const isOver = fate === "undated" && isToCome && firstOf(others) === undefined
    return write(uses, projectId, now, others, isOver ? { publishAt: null } : {})
  })
}

/** When videos go out, as lists show it: what waits on YouTube goes by what that last confirmed. */
export interface ShownDates {
  plan?: Plan
  /** The date that the person wants instead, and that YouTube hasn't confirmed; null for none. */
  movesTo?: string | null
  /** Those that go out on another day than the project. */
  videos: VideoDate[]
}

export interface VideoDate {
  scene: string
  title: string
  publishAt: string
  movesTo?: string
  /** It is on the channel, and held back until then. */
  waits: boolean
}

/** What can't be read is told by whoever publishes. */
export async function shownDates(dir: string, plan: Plan | undefined, publishTime: string): Promise<ShownDates> {
  const { records, dates } = await listedPublished(dir).catch(ifUnreadable<Published>({ records: [], dates: {} }))
  const isOut = plan?.stage === "published"
  const first = isOut ? undefined : firstOf(dates)
  const others = Object.entries(dates).filter(([scene]) => scene !== first)
  const drafts = others.length > 0 ? await youtubeDraftsOf(dir).catch(ifUnreadable(undefined)) : undefined
  const confirmed = isOut ? undefined : heldVideo(records, first)?.publishAt
  const wanted = plan?.publishAt
  const isMoving = confirmed !== undefined && publishInstant(wanted, publishTime) !== Date.parse(confirmed)
  return {
    plan: isMoving ? { ...plan, publishAt: confirmed } : plan,
    ...(isMoving && { movesTo: wanted ?? null }),
    videos: others.map(([scene, wanted]) => {
      const waiting = heldVideo(records, scene)
      const publishAt = waiting?.publishAt ?? wanted
      const title = waiting?.title || drafts?.[scene]?.title || scene
      const isMoving = Date.parse(publishAt) !== Date.parse(wanted)
      return { scene, title, publishAt, ...(isMoving && { movesTo: wanted }), waits: waiting !== undefined }
    }),
  }
}

interface Now {
  plan: Plan
  publishTime: string
  dates: VideoDates
}

const inTurn = <T>(projectId: string, work: () => Promise<T>) => serial(`video-dates#${projectId}`, work)

async function read({ dir, plan, publishTime }: DateUses, projectId: string): Promise<Now> {
  const folder = dir(projectId)
  const [now = {}, time, dates] = await Promise.all([plan(projectId), publishTime(projectId), videoDatesOf(folder)])
  return { plan: now, publishTime: time, dates: datesNow(now, dates, time) }
}

/** The project's own date is that of its first video, unless the project is out. */
async function write(
  { dir, setPlan, datesChanged }: DateUses,
  projectId: string,
  { plan }: Now,
  dates: VideoDates,
  patch: PlanPatch,
): Promise<void> {
  // Their order counts, too.
  const isSame = JSON.stringify(await videoDatesOf(dir(projectId))) === JSON.stringify(dates)
  if (!isSame) await saveVideoDates(dir(projectId), dates)
  const first = firstOf(dates)
  const isOut = (patch.stage ?? plan.stage) === "published"
  const next: PlanPatch = { ...(first !== undefined && !isOut && { publishAt: dates[first] }), ...patch }
  const isNews = Object.entries(next).some(([key, value]) => (plan[key as keyof Plan] ?? null) !== value)
  if (isNews) await setPlan(projectId, next)
  datesChanged?.()
}
