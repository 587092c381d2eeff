import { z } from "zod"
import { Failure } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { log } from "../../log/log"
import { SKILL_NAME } from "../../projects/settings"
import { newerVersion } from "../../updates/newer-version"

// What the library says that there is: its index, one entry for each skill.

/** A text that may be missing, or be something else. */
const text = z.string().min(1).optional().catch(undefined)
const names = z.array(z.unknown()).transform((list) => list.filter((name) => typeof name === "string"))

const entry = (index: string) => {
  const address = z
    .string()
    .min(1)
    .refine((path) => URL.canParse(path, index))
    .transform((path) => new URL(path, index).href)
  return z.object({
    name: z.string().regex(SKILL_NAME),
    title: text,
    description: z.string(),
    version: z.string().regex(/^\d+\.\d+\.\d+(?:-[0-9A-Za-z.-]+)?$/),
    author: text.transform((author) => author ?? "Pelmor"),
    category: text,
    tags: names.catch([]),
    license: text,
    /** Of the package, in bytes. */
    size: z.number().positive(),
    sha256: z.string().regex(/^[0-9a-f]{64}$/),
    url: address,
    preview: z
      .object({ video: address.optional().catch(undefined), poster: address.optional().catch(undefined) })
      .optional()
      .catch(undefined),
    /** Everybody gets it who doesn't remove it. */
    default: z.literal(true).or(z.literal(false)).catch(false),
    /** The oldest app that it works with. */
    minAppVersion: text,
    /** The names of its example projects. */
    examples: names.optional().catch(undefined),
  })
}

export type LibrarySkill = Omit<z.output<ReturnType<typeof entry>>, "title"> & { title: string }

/** The skills that an index offers, in its order. Addresses in it count from its own. */
export function readIndex(index: unknown, address: string): LibrarySkill[] {
  const skills = isRecord(index) ? index.skills : undefined
  if (!Array.isArray(skills)) throw new Failure("failed", "the library index has no skills list")
  const form = entry(address)
  return skills.flatMap((skill: unknown) => {
    const { data } = form.safeParse(skill)
    if (data) return { ...data, title: data.title ?? data.name }
    const name = JSON.stringify(isRecord(skill) ? (skill.name ?? null) : null)
    log("warn", `[library] skipped an index entry that does not fit the format: ${name}`)
    return []
  })
}

/** Whether an app can use what needs a version of it. One that leads up to a release counts as that release. */
export function isCompatible(needed: string | undefined, app: string): boolean {
  const release = (version: string) => version.replace(/[-+].*$/, "")
  return needed === undefined || !newerVersion(release(needed), release(app))
}
