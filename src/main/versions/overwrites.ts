import { EventEmitter } from "node:events"
import { createTwoFilesPatch, FILE_HEADERS_ONLY } from "diff"
import { log } from "../log/log"
import type { Overwrite } from "../projects/events"
import { isSame } from "../projects/source/latest-changes"
import type { OutsideWriter } from "../projects/source/user-edits"
import type { SaveOptions } from "./history/version"

// Programs write whole files, from what they read a while ago. What others did meanwhile is then gone from the source,
// and what a person did from the history of undo: so it is kept, all sides hear of it, and the agent can put it back.

/** Several files are mostly written together. */
const TOGETHER_MS = 300

/** An agent reads the file again for more than this. */
const PATCHES_MAX = 8000

/** An agent that never asks anything again would gather them for ever. */
const MOST_UNTOLD = 10

export interface KeptEdits {
  /** The version that holds the project as it was before. */
  version: string
  files: string[]
  /** The agent that has written them, or those of which one has. */
  agent?: string
  /** Whose edits they were, where they were not the person's. */
  whose?: string
  /** Whether edits are missing from the source now; else they can just not be undone any more. */
  isLost: boolean
}

interface OverwritesTools {
  /** Keeps the project as it was with these texts; gives the version's id. */
  keep(project: string, texts: ReadonlyMap<string, string>, options: SaveOptions): Promise<string>
}

export class Overwrites extends EventEmitter<{ kept: [project: string, edits: KeptEdits] }> {
  readonly #waiting = new Map<string, Overwrite[]>()
  /** What each agent is still to hear. */
  readonly #untold = new Map<OutsideWriter["key"], string[]>()

  constructor(readonly tools: OverwritesTools) {
    super()
  }

  /** Somebody outside the app took others' changes from a file, or the way back to a person's. */
  note(project: string, write: Overwrite): void {
    const waiting = this.#waiting.get(project)
    if (waiting) waiting.push(write)
    else {
      this.#waiting.set(project, [write])
      setTimeout(() => void this.#keep(project), TOGETHER_MS)
    }
    const { lost, by } = write
    // With no agent at work it was most likely the person, in an editor that shows what it writes over.
    if (!lost || by.length === 0 || isOwn(write)) return
    const losers = lost.of === "person" ? [] : lost.of
    for (const key of new Set([...by, ...losers].map(({ key }) => key))) {
      this.#untold.set(key, [...(this.#untold.get(key) ?? []), sentence(write, key)].slice(-MOST_UNTOLD))
    }
  }

  /** What an agent has to hear with its next answer. */
  take(key: OutsideWriter["key"]): string[] {
    const told = this.#untold.get(key) ?? []
    this.#untold.delete(key)
    return told
  }

  async #keep(project: string): Promise<void> {
    const writes = this.#waiting.get(project) ?? []
    this.#waiting.delete(project)
    const texts = new Map(writes.toReversed().map(({ file, before }) => [file, before]))
    const agent = writes.some(({ by }) => by.length > 0) ? namesOf(writes.flatMap(({ by }) => by)) : undefined
    const losers = writes.flatMap(({ lost }) => (lost ? [lost.of] : []))
    const isPersons = losers.length === 0 || losers.includes("person")
    const isUnsure = writes.every(isOwn)
    const whose = isPersons ? undefined : ownerOf(losers.flatMap((of) => of as readonly OutsideWriter[]))
    const edits = whose ? `${whose[0]!.toUpperCase()}${whose.slice(1)}'s edits` : "Your edits"
    const title = isUnsure
      ? `Before ${agent} took edits out again`
      : `${edits} before ${agent ?? "another program"} wrote over them`
    try {
      const version = await this.tools.keep(project, texts, { title, kind: "auto", author: whose ?? "You" })
      // A person who changes in an editor what an agent wrote knows of it, and agents may undo what they did.
      if (isUnsure || (!isPersons && !agent)) return
      const kept = { version, files: [...texts.keys()], isLost: losers.length > 0 }
      this.emit("kept", project, { ...kept, ...(agent && { agent }), ...(whose && { whose }) })
    } catch (error) {
      log("warn", `[versions] could not keep what was written over: ${(error as Error).message}`)
    }
  }
}

/** What is lost was written while the same agent was at work: most likely by itself, else by somebody in a text editor. */
const isOwn = ({ lost, by }: Overwrite) => lost !== undefined && isSame(lost.of, by)

function sentence({ file, before, after, lost, by }: Overwrite, key: OutsideWriter["key"]): string {
  const { of, patch } = lost!
  const whose = of === "person" ? "the user" : of.length === 1 && of[0]!.key === key ? "you" : ownerOf(of)
  const isKnown = by.length === 1 && by[0]!.key === key
  const what = isKnown
    ? `You have written over edits that ${whose} made in ${file}: your text was made from an older one. Put them back now`
    : `${namesOf(by)} has written over edits that ${whose} made in ${file}, with a text made from an older one. If it was you, put them back now`
  const options = { headerOptions: FILE_HEADERS_ONLY }
  const since = after === null ? "The file is gone." : createTwoFilesPatch(file, file, before, after, "", "", options)
  return [
    `${what} unless the user wanted them gone, and read a file again before you write it. The edits that are missing:`,
    shown(patch),
    "What was written over them:",
    shown(since),
  ].join("\n")
}

const shown = (patch: string) =>
  patch.length > PATCHES_MAX ? 'Too long to show. The newest "auto" version of the project holds the file.' : patch

/** Whose edits were lost, as far as that is known. */
function ownerOf(writers: readonly OutsideWriter[]): string {
  return new Set(writers.map(({ key }) => key)).size > 1 ? "another agent" : namesOf(writers)
}

function namesOf(writers: readonly OutsideWriter[]): string {
  const names = new Set(writers.map(({ agent }) => agent))
  return new Intl.ListFormat("en-GB", { type: "disjunction" }).format(names) || "another program"
}
