// A drag changes the props of a few elements. What the last build found to be the same for ever beside them says nothing of
// that, and is most of a long film: it is not read again.

import { numberIn, splitAddress } from "../../shared/source/address"
import type { Edit } from "../../shared/source/edits"
import { addressesIn } from "../edit/batch"
import { type EditPlan, type PlanJob, planEdits } from "../edit/plan-edits"
import type { Stretch } from "../edit/source/tree"
import type { PassOver } from "../edit/source/writer"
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
  const names = namesIn(job.edits)
  if (names) return planEdits(job, passOver(names))
  const { begun, left } = await setNumbers(job)
  if (begun.length === 0) return undefined
  for (const change of begun) compileAhead(change)
  const rest = { ...job, edits: left, begun }
  const others = namesIn(left)
  return others ? planEdits(rest, passOver(others)) : planWhole(rest)
}

/** The ids that a batch names; nothing where all of a source can count for what it does. */
function namesIn(edits: readonly Edit[]): string[] | undefined {
  if (edits.length === 0 || edits.length > NAMES_MAX) return undefined
  const isNear = (edit: Edit) =>
    edit.kind === "remove" || edit.kind === "insert" || (edit.kind === "set" && edit.text === undefined)
  if (!edits.every(isNear)) return undefined
  const coming = edits.map((edit) => (edit.kind === "insert" ? edit.source : undefined))
  const addresses = edits.flatMap(addressesIn).filter((address) => address !== undefined && !coming.includes(address))
  const names = addresses.map((address) => splitAddress(address!)?.id ?? "")
  return names.some((name) => name === "" || numberIn(name)) ? undefined : names
}

/** Has all passed over that is neither named nor stands beside what is. */
function passOver(names: readonly string[]): PassOver {
  return (file, text) => {
    const module = moduleOf(file, text)
    if (!module) return undefined
    const places = names.flatMap((name) => [...placesOf(text, `"${name}"`), ...placesOf(text, `'${name}'`)])
    return {
      stretches: listsIn(module.script).flatMap((siblings) => apartFrom(places, siblings)),
      ids: [...module.ids.keys()],
    }
  }
}

function placesOf(text: string, words: string): number[] {
  const places: number[] = []
  for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, at + 1)) places.push(at)
  return places
}

/** What of siblings, and of all that is in them, holds none of the places. Each has a neighbour left, as it has in the film. */
function apartFrom(places: readonly number[], { all }: Siblings): Stretch[] {
  const isNamed = all.map(({ start, end }) => places.some((place) => place > start && place < end))
  const isAlone = !isNamed.includes(true)
  const apart: Stretch[] = []
  let last: Stretch | undefined
  for (const [i, sibling] of all.entries()) {
    const { start, end } = sibling
    if (isNamed[i]) apart.push(...listsOf(sibling).flatMap((inside) => apartFrom(places, inside)))
    if (isNamed[i] || isNamed[i - 1] || isNamed[i + 1] || (isAlone && i < 2)) last = undefined
    else if (last) last.end = end
    else {
      last = { start, end }
      apart.push(last)
    }
  }
  return apart
}
