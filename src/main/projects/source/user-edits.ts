import { createTwoFilesPatch, FILE_HEADERS_ONLY } from "diff"

import { lacksEdits } from "./lost-edits"

// What changed in a project, and by whose hand, so that an agent hears what happened since it last looked.

const ENTRIES_MAX = 200

/** All patches of one answer share this many characters; a file without its patch is for the agent to read again. */
const PATCHES_MAX = 12_000

/** "agent": written to disk while an agent outside the app was at work; "external": written while none was. */
export type EditSource = "editor" | "agent" | "external"

/** A source as one reader sees it: "yours" are its own writes, "mixed" is a file that several changed. */
type EditSourceSeen = EditSource | "yours" | "mixed"

/** The agent outside the app that is taken to write a project now. */
export interface OutsideWriter {
  /** Its session with the app, or a text that stands for many short ones. */
  key: string | object
  agent: string
}

interface UserEdit {
  /** Its position in the log. */
  seq: number
  /** Relative to the project folder, in the system's own form. */
  file: string
  /** Empty for a file that did not exist. */
  before: string
  /** Empty for a file that was removed. */
  after: string
  source: EditSource
  by?: OutsideWriter
}

export interface SeenEdits {
  seq: number
  changes: SeenEdit[]
  /** False when the log no longer reaches back so far: the reader must read the files again. */
  complete: boolean
}

interface SeenEdit {
  file: string
  source: EditSourceSeen
  agent?: string
  patch?: string
}

export interface ReadOptions {
  /** The key of the outside agent that reads. */
  viewer?: OutsideWriter["key"]
  /** Edits from outside the editor count only behind this position. */
  outsideAfter?: number
}

interface Chain {
  file: string
  before: string
  after: string
  sources: Set<EditSourceSeen>
  agents: Set<string>
}

export class UserEditLog {
  readonly #edits: UserEdit[] = []
  #seq: number
  /** Entries up to this position were dropped. */
  #evicted: number
  /** No entry grows past the highest position that a reader holds. */
  #handedOut = 0
  #versioned: number | undefined

  /** Begins behind the positions of a log that it follows: whoever holds one of those hears that it knows too little. */
  constructor(start = 0) {
    this.#seq = start
    this.#evicted = start
  }

  record(edit: Omit<UserEdit, "seq">): void {
    const last = this.#edits.at(-1)
    const seq = ++this.#seq
    if (last && last.seq > this.#handedOut && continues(last, edit)) {
      last.after = edit.after
      last.seq = seq
      return
    }
    this.#edits.push({ seq, ...edit })
    if (this.#edits.length > ENTRIES_MAX) {
      this.#edits.shift()
      this.#evicted = this.#edits[0]!.seq - 1
    }
  }

  /** The current position, as somebody's new point to look back to. */
  position(): number {
    this.#handedOut = this.#seq
    return this.#seq
  }

  /** What changed since a position, one entry for each run of changes of a file; without one, just the position. */
  since(position: number | undefined, { viewer, outsideAfter = 0 }: ReadOptions = {}): SeenEdits {
    const seq = this.position()
    if (position === undefined) return { seq, changes: [], complete: true }
    const complete = this.#reaches(position)
    const edits = this.#after(position).filter(({ source, seq }) => source === "editor" || seq > outsideAfter)
    let left = PATCHES_MAX
    const changes = chains(edits, viewer).map((chain): SeenEdit => {
      const patch = complete ? patchWithin(chain, left) : undefined
      left -= patch?.length ?? 0
      const [source] = chain.sources
      return {
        file: chain.file,
        source: chain.sources.size > 1 ? "mixed" : source!,
        ...(chain.agents.size > 0 && { agent: [...chain.agents].join(", ") }),
        ...(patch !== undefined && { patch }),
      }
    })
    return { seq, changes, complete }
  }

  /** The files, with forward slashes, that the person changed in the editor; none if the log reaches back too little. */
  editedSince(position: number): Set<string> | null {
    if (!this.#reaches(position)) return null
    const edits = this.#after(position).filter(({ source }) => source === "editor")
    return new Set(edits.map(({ file }) => file.replaceAll("\\", "/")))
  }

  markVersioned(): void {
    this.#versioned = this.#seq
  }

  /** Whether anything came from outside since the last version; also true when that cannot be told. */
  outsideSinceVersion(): boolean {
    if (this.#versioned === undefined || this.#versioned < this.#evicted) return true
    return this.#after(this.#versioned).some(({ source }) => source !== "editor")
  }

  /** A position ahead of the log is one of an earlier run. */
  #reaches(position: number): boolean {
    return position >= this.#evicted && position <= this.#seq
  }

  #after(position: number): UserEdit[] {
    return this.#edits.filter(({ seq }) => seq > position)
  }
}

function continues(last: UserEdit, { file, before, source, by }: Omit<UserEdit, "seq">): boolean {
  return last.file === file && last.after === before && last.source === source && last.by?.key === by?.key
}

function chains(edits: readonly UserEdit[], viewer: OutsideWriter["key"] | undefined): Chain[] {
  const all: Chain[] = []
  for (const { file, before, after, source, by } of edits) {
    let chain = all.findLast((chain) => chain.file === file)
    // Edits that a later write lacks would not show in a patch over both.
    const isLost = source !== "editor" && chain?.sources.has("editor") && lacksEdits(chain.before, chain.after, after)
    if (chain?.after !== before || isLost) {
      chain = { file, before, after, sources: new Set(), agents: new Set() }
      all.push(chain)
    }
    chain.after = after
    chain.sources.add(by && by.key === viewer ? "yours" : source)
    if (by) chain.agents.add(by.agent)
  }
  return all.filter(({ before, after }) => before !== after)
}

/** Prose stands in long lines: where those take too much room, the patch is one of sentences. */
function patchWithin({ file, before, after }: Chain, length: number): string | undefined {
  // Each changed line takes two characters at least, so a longer way from one text to the other is not worth finding.
  const maxEditLength = Math.ceil(length / 2)
  const between = (was: string, is: string, context: number) =>
    createTwoFilesPatch(file, file, was, is, undefined, undefined, {
      ...{ context, maxEditLength, headerOptions: FILE_HEADERS_ONLY },
    })
  const fits = (patch: string | undefined) => patch !== undefined && patch.length <= length
  const whole = between(before, after, 3)
  if (fits(whole)) return whole
  const short = between(bySentence(before), bySentence(after), 1)
  return fits(short) ? short : undefined
}

const bySentence = (text: string) => text.replace(/([.!?…]["')\]]*) +|([。！？])(?=.)/g, "$1$2\n")
