import { join } from "node:path"
import { closeToOthers } from "../files/folders/private-folder"
import { ifUnreadable } from "../files/if-missing"
import { changeOwnText, readOwn } from "../files/project/own-files"
import { serial } from "../files/serial"
import { sharedPaths, workspacePaths } from "../workspaces/workspace-files"
import {
  changeEntries,
  type MemoryOp,
  type MemoryTarget,
  readEntries,
  TARGETS,
  usageOf,
  writtenEntries,
} from "./entries"

export interface MemoryPlaces {
  /** The projects folder, which can change while the app runs. */
  root(): string
  /** The folder of the open workspace, whose facts count where no other is given. */
  workspaceDir(): string | undefined
}

export interface MemoryAnswer {
  success: true
  target: MemoryTarget
  usage: string
  entryCount: number
  message?: string
  replacedEntry?: string
}

/**
 * What agents remember of the person they work for, in two short files that people may open and edit. Nothing is kept
 * here: each question reads them anew.
 */
export class Memory {
  constructor(private readonly places: MemoryPlaces) {}

  /** The file for a target; facts about the setup belong to a workspace. */
  file(target: MemoryTarget, workspaceDir?: string): string {
    return join(...this.#place(target, workspaceDir))
  }

  async read(target: MemoryTarget, workspaceDir?: string): Promise<string[]> {
    const text = await readOwn(...this.#place(target, workspaceDir)).catch(ifUnreadable(null))
    return readEntries(text ?? "")
  }

  /** Both files as an agent reads them when its session begins; empty when they are. */
  async snapshot(workspaceDir?: string): Promise<string> {
    const targets = ["user", "memory"] as const
    const sections = await Promise.all(
      targets.map(async (target) => {
        const entries = await this.read(target, workspaceDir)
        return entries.length > 0 ? [TARGETS[target].label, ...entries.map((entry) => `- ${entry}`)].join("\n") : ""
      }),
    )
    return sections.filter(Boolean).join("\n\n")
  }

  /** Makes all of the changes or none. */
  change(target: MemoryTarget, operations: readonly MemoryOp[], workspaceDir?: string): Promise<MemoryAnswer> {
    const [home, name] = this.#place(target, workspaceDir)
    return serial(`memory#${join(home, name)}`, async () => {
      let answer: MemoryAnswer | undefined
      await changeOwnText(home, name, async (text) => {
        const before = readEntries(text ?? "")
        const { entries, replaced, wasThere } = changeEntries(target, before, operations)
        const isSame = entries.length === before.length && entries.every((entry, i) => entry === before[i])
        answer = {
          success: true,
          target,
          usage: usageOf(target, entries),
          entryCount: entries.length,
          ...(isSame && { message: `Nothing changed${wasThere ? ": that entry is already there" : ""}.` }),
          ...(!isSame && replaced !== undefined && { replacedEntry: replaced }),
        }
        return isSame ? text : writtenEntries(entries, text ?? "")
      })
      await closeToOthers(home)
      return answer!
    })
  }

  /** The folder that the app trusts, and the file's path in it. */
  #place(target: MemoryTarget, workspaceDir = this.places.workspaceDir()): [home: string, name: string] {
    const isOwn = target === "memory" && workspaceDir !== undefined
    const { memory } = isOwn ? workspacePaths(workspaceDir) : sharedPaths(this.places.root())
    return [memory, TARGETS[target].file]
  }
}
