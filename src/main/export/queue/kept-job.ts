/*
 * Checks one entry of the queue's file and yields the job fields that hold up. The ids, path,
 * state and start time must be valid or the whole entry fails; each other field falls back by
 * itself, so one bad value doesn't cost the job.
 */
import { z } from "zod"
import { STATES } from "../../../shared/export/job"
import { LACK_KINDS } from "../../../shared/export/offline"

const text = z.string().min(1)
const level = z.number().nullable()
/**
 * `catch` comes last, so that a wrong value ends as undefined just like a missing one, instead of
 * failing the object around it.
 */
const optional = <T extends z.ZodType>(type: T) => type.optional().catch(undefined)

const offlineMedia = z.object({
  kind: optional(z.enum(LACK_KINDS)),
  src: z.string(),
  name: z.string(),
  clips: z.array(z.string()),
  reason: z.string().catch(""),
})

const failure = z.discriminatedUnion("why", [
  z.object({ why: z.enum(["interrupted", "disk", "source", "range", "no-scene"]) }),
  z.object({ why: z.enum(["forbidden", "no-folder"]), path: text }),
  z.object({ why: z.literal("encoder"), reason: text }),
])

/** What can't be read of a kept job is left out, unless the job is nothing without it. */
export const keptJob = z.object({
  id: text,
  projectId: text,
  sceneId: text,
  path: text,
  state: z.enum(STATES),
  startedAt: z.number(),
  progress: z.number().catch(0),
  endedAt: optional(z.number()),
  error: optional(z.string()),
  failure: optional(failure),
  config: z.looseObject({}).catch({}),
  range: optional(z.tuple([z.union([z.number(), text]), z.union([z.number(), text])])),
  allowOffline: optional(z.boolean()),
  offline: optional(z.array(offlineMedia.nullable().catch(null)).transform(withoutGaps)),
  madeFrom: optional(z.object({ source: z.string(), files: z.record(z.string(), z.string().nullable()) })),
  written: optional(z.string()),
  audio: optional(
    z.object({
      lufs: level,
      truePeak: level,
      target: level,
      gainDb: z.number().optional(),
      notes: z.array(z.string()).optional(),
      plainNotes: z.array(z.string()).optional(),
    }),
  ),
})

/**
 * Unreadable items arrive as null. A list of nothing else, such as [null], becomes undefined and
 * not [], because an empty list is truthy and `refusedOffline` would take it for offline media.
 */
function withoutGaps<T>(list: readonly (T | null)[]): T[] | undefined {
  const items = list.filter((item) => item !== null)
  return items.length > 0 ? items : undefined
}
