import { INTERRUPTED, isEnded } from "../../../shared/export/job"
import { type Job, newJob } from "./job"

// Exports outlive the run of the app in which they were made: a queue says what became of each, also after a crash.

const HISTORY_PER_PROJECT = 50

/** The job as its file keeps it; fields without a value stay out of the text. */
export function kept(job: Job) {
  const { id, projectId, sceneId, path, state, progress, startedAt, endedAt, error, failure } = job
  const { config, range, allowOffline, offline, audio, madeFrom, written } = job
  return {
    ...{ id, projectId, sceneId, path, state, progress, startedAt, endedAt, error, failure },
    ...{ config, range, allowOffline, offline, audio, madeFrom, written },
  }
}

interface Revived {
  job: Job
  /** It was still running when the app stopped, and nobody had the time to say so. */
  wasCutOff: boolean
}

/** Reads jobs as a file kept them; what is none is left out. */
export async function revive(entries: readonly unknown[]): Promise<Revived[]> {
  if (entries.length === 0) return []
  // Loaded only where there is something to read: it would hold up the start.
  const { keptJob } = await import("./kept-job")
  return entries.flatMap((entry) => {
    const { data } = keptJob.safeParse(entry)
    if (!data) return []
    const wasCutOff = !isEnded(data)
    const job = newJob(data, {
      ...data,
      endedAt: data.endedAt ?? data.startedAt,
      ...(wasCutOff && { state: "failed", error: INTERRUPTED, failure: { why: "interrupted" } }),
    })
    job.settle()
    return { job, wasCutOff }
  })
}

/** The newest jobs of each project, oldest first. */
export function trimHistory(jobs: readonly Job[]): Job[] {
  const counts = new Map<string, number>()
  return jobs
    .toSorted((a, b) => b.startedAt - a.startedAt)
    .filter(({ projectId }) => {
      const count = (counts.get(projectId) ?? 0) + 1
      counts.set(projectId, count)
      return count <= HISTORY_PER_PROJECT
    })
    .toReversed()
}
