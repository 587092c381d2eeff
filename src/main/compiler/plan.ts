// A drag changes the props of a few elements. What the last build found to be the same for ever beside them says nothing of
// that, and is most of a long film: it is not read again.

import { numberIn, splitAddress } from "../edit/address"
import { type EditPlan, type PlanJob, planEdits } from "../edit/plan-edits"
import type { Stretch } from "../edit/source/tree"
import { compileAhead, moduleOf } from "./bundle"
import { setNumbers } from "./set-numbers"
import { listsIn, listsOf, type Siblings } from "./source/script"

/** To look for more of them takes as long as to read all. */
const NAMES_MAX = 50

/** Plans a batch of edits in a source that may have been bundled as it is; `planWhole` has to read all of it. */
export async function plan(
  job: PlanJob,
  planWhole: (job: PlanJob) => Promise<EditPlan> = (job) => planEdits(job),
): Promise<EditPlan> {
  const known = await planKnown(job, planWhole)
  // What can't be done there may be possible all the same: only the whole source tells.
  const plan = known && !known.failure && known.skipped.length === 0 ? known : await planWhole(job)
  for (const change of plan.changed) setImmediate(compileAhead, change)
  return plan
}

/** Plans as much as can be by what the last build found; nothing where that helps with none of the edits. */
async function planKnown(job: PlanJob, planWhole: (job: PlanJob) => Promise<EditPlan>): Promise<EditPlan | undefined> {
  const names = namesIn(job)
  if (!names) {
    const { begun, left } = await setNumbers(job)
    return begun.length > 0 ? planWhole({ ...job, edits: left, begun }) : undefined
  }
  return planEdits(job, (file, text) => {
    const places = names.flatMap((name) => [...placesOf(text, `"${name}"`), ...placesOf(text, `'${name}'`)])
    const module = moduleOf(file, text)
    return module && listsIn(module.script).flatMap((siblings) => apartFrom(places, siblings))
  })
}

/** The ids of the elements that a batch changes; nothing for one that does more than set props. */
function namesIn({ edits }: PlanJob): string[] | undefined {
  if (edits.length === 0 || edits.length > NAMES_MAX) return undefined
  const names = edits.map((edit) => {
    const { id } = (edit.kind === "set" && edit.text === undefined && splitAddress(edit.source)) || {}
    return id !== undefined && !numberIn(id) ? id : undefined
  })
  return names.includes(undefined) ? undefined : (names as string[])
}

function placesOf(text: string, words: string): number[] {
  const places: number[] = []
  for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, at + 1)) places.push(at)
  return places
}

/** What of siblings, and of all that is in them, holds none of the places. */
function apartFrom(places: readonly number[], { all }: Siblings): Stretch[] {
  const apart: Stretch[] = []
  let last: Stretch | undefined
  for (const sibling of all) {
    const { start, end } = sibling
    if (places.some((place) => place > start && place < end)) {
      apart.push(...listsOf(sibling).flatMap((inside) => apartFrom(places, inside)))
      last = undefined
    } else if (last) last.end = end
    else {
      last = { start, end }
      apart.push(last)
    }
  }
  return apart
}
