import { z } from "zod"
import { INTERRUPTED, isEnded, STATES } from "../../../../shared/export/job"
import { type Job, newJob } from "./job"

// Exports outlive the run of the app in which they were made: a queue says what became of each, also after a crash.

export const HISTORY_PER_PROJECT = 50

const text = z.string().min(1)
const level = z.number().nullable()
const optional = <T extends z.ZodType>(type: T) => type.optional().catch(undefined)

const offlineMedia = z.object({
  src: z.string(),
  name: z.string(),
  clips: z.array(z.string()),
  reason: z.string().catch(""),
})

/** What can't be read of a kept job is left out, unless the job is nothing without it. */
const keptJob = z.object({
  id: text,
  projectId: text,
  sceneId: text,
  path: text,
  state: z.enum(STATES),
  startedAt: z.number(),
  progress: z.number().catch(0),
  endedAt: optional(z.number()),
  error: optional(z.string()),
  config: z.looseObject({}).catch({}),
  range: optional(z.tuple([z.union([z.number(), text]), z.union([z.number(), text])])),
  allowOffline: optional(z.boolean()),
  offline: optional(z.array(offlineMedia.nullable().catch(null)).transform(withoutGaps)),
  audio: optional(
    z.object({
      lufs: level,
      truePeak: level,
      target: level,
      gainDb: z.number().optional(),
      notes: z.array(z.string()).optional(),
    }),
  ),
})

/** The job as its file keeps it; fields without a value stay out of the text. */
export function kept(job: Job) {
  const { id, projectId, sceneId, path, state, progress, startedAt, endedAt, error } = job
  const { config, range, allowOffline, offline, audio } = job
  return {
    ...{ id, projectId, sceneId, path, state, progress, startedAt, endedAt, error },
    ...{ config, range, allowOffline, offline, audio },
  }
}

export interface Revived {
  job: Job
  /** It was still running when the app stopped, and nobody had the time to say so. */
  wasCutOff: boolean
}

export function revive(entry: unknown): Revived | undefined {
  const { data } = keptJob.safeParse(entry)
  if (!data) return
  const wasCutOff = !isEnded(data)
  const job = newJob(data, {
    ...data,
    endedAt: data.endedAt ?? data.startedAt,
    ...(wasCutOff && { state: "failed", error: INTERRUPTED }),
  })
  job.settle()
  return { job, wasCutOff }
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

function withoutGaps<T>(list: readonly (T | null)[]): T[] | undefined {
  const items = list.filter((item) => item !== null)
  return items.length > 0 ? items : undefined
}
