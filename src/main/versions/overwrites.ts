import { EventEmitter } from "node:events"
import { log } from "../log/log"
import type { Overwrite } from "../projects/events"
import type { OutsideWriter } from "../projects/source/user-edits"
import type { SaveOptions } from "./history/version"

// Programs write whole files, from what they read a while ago. What a person did meanwhile is then gone from the source,
// and from the history of undo: so it is kept, both sides hear of it, and the agent can put it back.

/** Several files are mostly written together. */
const TOGETHER_MS = 300

/** An agent reads the file again for more than this. */
const PATCHES_MAX = 8000

export interface KeptEdits {
  /** The version that holds the project as the person had left it. */
  version: string
  files: string[]
  /** The agent that is taken to have written them. */
  agent?: string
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

  /** Somebody outside the app wrote a file of which a person's edits could be undone. */
  note(project: string, write: Overwrite): void {
    const waiting = this.#waiting.get(project)
    if (waiting) waiting.push(write)
    else {
      this.#waiting.set(project, [write])
      setTimeout(() => void this.#keep(project), TOGETHER_MS)
    }
    if (!write.by || !write.lost) return
    const { key } = write.by
    this.#untold.set(key, [...(this.#untold.get(key) ?? []), sentence(write)])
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
    const agent = writes.find(({ by }) => by)?.by?.agent
    try {
      const title = `Your edits before ${agent ?? "another program"} wrote over them`
      const version = await this.tools.keep(project, texts, { title, kind: "auto", author: "You" })
      const isLost = writes.some(({ lost }) => lost !== undefined)
      this.emit("kept", project, { version, files: [...texts.keys()], ...(agent && { agent }), isLost })
    } catch (error) {
      log("warn", `[versions] could not keep what was written over: ${(error as Error).message}`)
    }
  }
}

function sentence({ file, lost = "" }: Overwrite): string {
  const edits = lost.length > PATCHES_MAX ? `Read ${file} in the newest version of the user's edits.` : `\n${lost}`
  return `You have written over edits that the user made in ${file}: your text was made from an older one. Put them back now, and read a file again before you write it. The user's edits: ${edits}`
}
