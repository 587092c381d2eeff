import { setTimeout as sleepFor } from "node:timers/promises"
import type { PublishJob, RunContext } from "../queue"
import type { YouTubeApi } from "./api"
import { insist, type Waits } from "./patience"

// A session makes its video as soon as it opens, still empty, and the channel lists that some seconds later. One whose
// session ended, or whose opening was answered to nobody, stays there for good unless it is deleted.

/** After so long the channel has listed it, if there is one. */
const LISTED_MS = 60_000

export interface Looks {
  now(): number
  /** Between two looks. */
  lookMs: number
}

type Others = Pick<RunContext, "others" | "hasUnknownTwin">

/** Notes which video a session made, while its file is being sent. */
export async function noteVideo(
  job: PublishJob,
  context: RunContext,
  api: YouTubeApi,
  looks: Looks,
  until: AbortSignal,
) {
  const since = job.openings?.at(-1) ?? job.startedAt
  while (looks.now() < since + LISTED_MS && !until.aborted) {
    const [found] = await newVideos(job, context, api, since)
    if (until.aborted) return
    if (found) return context.update({ pending: [...(job.pending ?? []), found] })
    await sleepFor(looks.lookMs, undefined, { signal: until, ref: false }).catch(() => {})
  }
}

/** Deletes what the job's sessions left empty, all but the video that it published; gives how many. */
export async function removeEmptyVideos(
  job: PublishJob,
  context: Others & Partial<Pick<RunContext, "signal">>,
  api: YouTubeApi,
  looks: Looks,
  waits: Waits,
): Promise<number> {
  const { openings = [], pending = [], postId } = job
  const { signal } = context
  const others = context.others()
  const known = pending.filter((id) => id !== postId && !others.has(id))
  let count = 0
  const remove = async (ids: readonly string[]) => {
    // Other jobs of the title look for theirs at the same time.
    job.pending = [...new Set([...(job.pending ?? []), ...ids])]
    for (const id of ids) await insist(waits, () => api.deleteVideo(id))
    count += ids.length
  }
  await remove(await insist(waits, () => api.emptyUploads(known)))

  const made = openings.length - (postId ? 1 : 0)
  while (count < made) {
    signal?.throwIfAborted()
    // Better an empty video too many than one that another job is filling.
    const found = context.hasUnknownTwin() ? [] : await newVideos(job, context, api, openings[0]!)
    await remove(found.slice(0, made - count))
    if (count >= made || looks.now() > openings.at(-1)! + LISTED_MS) break
    await sleepFor(looks.lookMs, undefined, { signal, ref: false })
  }
  return count
}

/** Empty videos of the job's title that nobody is known to have made. */
async function newVideos(job: PublishJob, { others }: Others, api: YouTubeApi, since: number): Promise<string[]> {
  const titles = [job.draft.title.trim(), ...(job.earlierTitles ?? [])]
  const found = await api.pendingUploads(job.account.id, titles, since).catch(() => [])
  const known = new Set([...others(), ...(job.pending ?? []), ...(job.postId ? [job.postId] : [])])
  return found.filter((id) => !known.has(id))
}
