import type { MediaFacts } from "../../../shared/publish/checks"
import { log } from "../../log/log"
import type { Fate } from "../dates/dates"
import type { PublishJob } from "../queue/job"
import type { YouTubeApi } from "./api"
import type { RetryPolicy } from "./patience"

export interface YouTubeRunnerOptions {
  /** The channel that is connected now; fails where it isn't this account. */
  api(account: { id: string; name: string }): Promise<YouTubeApi>
  fetch: typeof fetch
  probe(file: string): Promise<MediaFacts>
  /** The moment that the person says for the job's video by now; a publish may take hours. */
  saidDate?(job: PublishJob): Promise<string | undefined>
  /** Has the project's dates and stage follow what became of the job's video. */
  followed?(job: PublishJob, fate: Fate): Promise<unknown>
  /** Has a project that waits for no video any more be ready again. */
  settle?(projectId: string): Promise<unknown>
  isListed?(projectId: string): boolean
  now?: () => number
  pollMs?: number
  pollForMs?: number
  retry?: RetryPolicy
  chunkBytes?: number
}

export type RunnerUses = ReturnType<typeof usesOf>

/** The same with all that was left out. */
export function usesOf(options: YouTubeRunnerOptions) {
  const { now = Date.now, pollMs = 5000, pollForMs = 1_800_000 } = options
  /** The video stands as it does, whatever becomes of the project's plan. */
  const inPlan = ({ projectId }: PublishJob, work: Promise<unknown> | undefined) =>
    Promise.resolve(work).catch((error: Error) =>
      log("warn", `[publish] could not update the plan of ${projectId}: ${error.message}`),
    )
  return {
    ...options,
    ...{ now, pollMs, pollForMs },
    saidDate: async (job: PublishJob) => options.saidDate?.(job).catch(() => undefined),
    followed: (job: PublishJob, fate: Fate) => inPlan(job, options.followed?.(job, fate)),
    settle: (job: PublishJob) => inPlan(job, options.settle?.(job.projectId)),
  }
}
