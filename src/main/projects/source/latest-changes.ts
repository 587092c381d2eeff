import { createTwoFilesPatch, FILE_HEADERS_ONLY } from "diff"
import { hasMost, lacksEdits } from "./lost-edits"
import type { OutsideWriter } from "./user-edits"

// Nothing on disk says who wrote a file, nor what its writer had read before. So the latest changes of each file are kept
// with everybody who may have made them: a text that lacks somebody else's change was made from an older one.

const CHANGES_MAX = 20

/** The person in the app, or whichever agents were at work; with none of them it was some other program. */
export type Writers = "person" | readonly OutsideWriter[]

interface Change {
  before: string
  after: string
  by: Writers
}

/** What a write took away. */
export interface Loss {
  /** Who may have made the changes that are gone. */
  of: Writers
  /** Those changes, as a patch. */
  patch: string
}

export class LatestChanges {
  readonly #files = new Map<string, Change[]>()

  note(path: string, { before, after, by }: Change): void {
    const changes = this.#files.get(path) ?? []
    this.#files.set(path, changes)
    const last = changes.at(-1)
    // People change a film by many small steps.
    if (by !== "person" || last?.by !== by || last.after !== before) changes.push({ before, after, by })
    else if (last.before === after) changes.pop()
    else last.after = after
    if (changes.length > CHANGES_MAX) changes.shift()
  }

  /** Counts ids that the compiler wrote as part of the change before them. */
  fold(path: string, before: string, stamped: string): void {
    const last = this.#files.get(path)?.at(-1)
    if (last?.after === before) last.after = stamped
  }

  /** What goes with a write of others, who leave this text, or none. `file` names it in the patch. */
  takeLost(by: Writers, path: string, now: string | null, file: string): Loss | undefined {
    const changes = this.#files.get(path) ?? []
    const latest = changes.at(-1)?.after ?? ""
    const lost: Change[] = []
    for (const change of changes.toReversed()) {
      // What writers left out of their own work they may have left out on purpose.
      if (isSame(change.by, by)) continue
      const isGone = now === null || isGoneFrom(change, now)
      // Whoever had read a change had read all before it.
      if (!isGone) break
      // What others had replaced since matters only where that is gone too.
      if (lost.length > 0 || !isGoneFrom(change, latest)) lost.unshift(change)
    }
    if (lost.length === 0) lost.push(...ownLost(changes.at(-1), by, now))
    const [first] = lost
    if (!first) return undefined
    this.#files.set(
      path,
      changes.filter((change) => !lost.includes(change)),
    )
    const options = { headerOptions: FILE_HEADERS_ONLY }
    const patch = createTwoFilesPatch(file, file, first.before, latest, undefined, undefined, options)
    return { of: lost.map(({ by }) => by).reduce(both), patch }
  }
}

/**
 * While one agent is at work, somebody in a text editor may write, too. What is back as it was before the last change,
 * with something new beside it, may have been made from the text of then.
 */
function ownLost(last: Change | undefined, by: Writers, now: string | null): Change[] {
  const isAgents = last !== undefined && last.by !== "person" && last.by.length === 1 && isSame(last.by, by)
  if (!isAgents || now === null || now === last.before) return []
  return lacksEdits(last.before, last.after, now) ? [last] : []
}

/** A person's change is many small ones. An agent that kept some of one write has read it, and left out the rest on purpose. */
function isGoneFrom({ before, after, by }: Change, text: string): boolean {
  return by === "person" ? lacksEdits(before, after, text) : !hasMost(before, after, text)
}

/** Whether two changes are most likely of one hand. */
export function isSame(one: Writers, other: Writers): boolean {
  if (one === "person" || other === "person") return one === other
  return one.length < 2 && one.length === other.length && one[0]?.key === other[0]?.key
}

/** The person's edits matter most: who else lost some is then not told apart. */
function both(one: Writers, other: Writers): Writers {
  if (one === "person" || other === "person") return "person"
  return [...one, ...other.filter(({ key }) => !one.some((writer) => writer.key === key))]
}
