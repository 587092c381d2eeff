import { readFile } from "node:fs/promises"
import { join, relative } from "node:path"
import { Failure } from "../../shared/failure"
import type { Edit, EditResult } from "../../shared/source/edits"
import { type FileWrite, replaceFiles } from "../files/changes/replace-files"
import { ifUnreadable } from "../files/if-missing"
import { serial } from "../files/serial"
import { atNewPlace, hasPlaces, isCopying, isKeyed, overridesWrite } from "./overrides"
import type { EditPlan, PlanJob } from "./plan-edits"

/** Told of every file once all of them are written, with the text that it held before ("" for a new one). */
type OnWrite = (path: string, text: string, before: string) => void

/** Hears of each text just before it lands. */
type Expect = (path: string, text: string | null) => void

interface ApplyOptions {
  /** Plans the changes, which takes the processor for long: the app has a thread for it. */
  plan?: (job: PlanJob) => Promise<EditPlan>
  onWrite?: OnWrite
  expect?: Expect
  /** Where one edit can't be made, nothing is written. */
  isWhole?: boolean
}

/** Somebody else changed a file between the batch's read and its write. */
class StaleSourceError extends Failure {
  constructor(file: string) {
    super("conflict", `${file} changed on disk while it was being edited. Nothing was written; try again.`)
  }
}

const ATTEMPTS = 3

/**
 * Makes a batch of edits in a project's source. All files that it changes are written, or none. An edit that can't be
 * made is left out and named in the result.
 */
export function applyEdits(dir: string, edits: readonly Edit[], options: ApplyOptions = {}): Promise<EditResult> {
  return serial(dir, async () => {
    for (let attempt = 1; ; attempt++) {
      try {
        return await attemptEdits(dir, edits, options)
      } catch (error) {
        // Somebody saved meanwhile: the edits are made again, in what they left.
        if (!(error instanceof StaleSourceError) || attempt === ATTEMPTS) throw error
      }
    }
  })
}

async function planHere(job: PlanJob): Promise<EditPlan> {
  const { planEdits } = await import("./plan-edits")
  return planEdits(job)
}

async function attemptEdits(
  dir: string,
  edits: readonly Edit[],
  { plan: planned = planHere, onWrite, expect, isWhole }: ApplyOptions,
): Promise<EditResult> {
  const { changed, failure, beside = [], ...plan } = await planned({ dir, edits: edits.flatMap(inSource) })
  const { renamedUses } = plan
  if (failure) throw new Failure(failure.code, failure.message)
  // A text that nothing in the source gives its words is named among what isn't kept beside it either.
  const saysLittle = (entry: string, source: string) => WORDLESS.some((reason) => entry === source + reason)
  const wordless = edits.filter(isKeyed).filter(({ source, text }) => {
    return text !== undefined && plan.skipped.some((entry) => saysLittle(entry, source))
  })
  const isNamed = (entry: string) => wordless.some(({ source }) => saysLittle(entry, source))
  const kept = edits.filter((edit) => isKeyed(edit) || isCopying(edit))
  const keyed = [...kept.map((edit) => atNewPlace(edit, renamedUses)), ...beside]
  const isKept = keyed.length > 0 || (renamedUses !== undefined && (await hasPlaces(dir, renamedUses)))
  const overrides = isKept ? await overridesWrite(dir, keyed, new Set(wordless), renamedUses) : { skipped: [] }
  const skipped = [...overrides.skipped, ...plan.skipped.filter((entry) => !isNamed(entry))]
  if (isWhole && skipped.length > 0) return { skipped, inserted: [], ids: {}, files: [] }
  const writes: FileWrite[] = changed.map(({ file, ...texts }) => ({ path: join(dir, file), ...texts }))
  if (overrides.write) writes.push(overrides.write)
  await save(dir, writes, expect)
  for (const { path, text, before } of writes) onWrite?.(path, text, before ?? "")
  const inLoops = plan.inLoops?.map((entry) => (isNamed(entry) ? entry.replace(/ \(loop\)$/, " (text)") : entry))
  return { ...plan, ...(inLoops && { inLoops }), skipped, files: changed.map(({ file }) => file) }
}

/** The props of a keyed element are kept beside the source; what it says can only be given to its component. */
function inSource(edit: Edit): Edit[] {
  if (!isKeyed(edit)) return [edit]
  return edit.text === undefined ? [] : [{ kind: "set", source: edit.source, text: edit.text }]
}

const WORDLESS = ["", " (loop)", " (no such file)", " (file not editable)"]

/** Writes all files, or none where one is no longer as it was read. */
async function save(dir: string, writes: readonly FileWrite[], expect?: Expect): Promise<void> {
  const stale = (path: string) => new StaleSourceError(relative(dir, path))
  // A single file finds out as it lands; of several, none lands before all are known to be as they were.
  for (const { path, before } of writes.length > 1 ? writes : []) {
    if ((await readFile(path, "utf8").catch(ifUnreadable(null))) !== before) throw stale(path)
  }
  await replaceFiles(dir, writes, stale, expect)
}
