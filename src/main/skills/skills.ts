import { EventEmitter } from "node:events"
import { constants } from "node:fs"
import { cp, lstat, readdir, rename, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import { exists, makeFolder, pathWithin } from "../files/paths"
import { madeFiles } from "../files/project/made-files"
import { ownFile, readOwn } from "../files/project/own-files"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/writing/write-file"
import { MemoryError } from "../memory/memory-error"
import { type BrokenSkill, brokenSkills, type SkillEntry, skillCatalog } from "./catalog"
import { renamed } from "./frontmatter"
import { addReferenceTo } from "./material/add-reference"
import { checkSkillName, SKILL, type SkillOp, supportPath } from "./operations"
import { ChangePlan, type Target, type Writer } from "./plan-changes"
import {
  guardFolder,
  type SkillPlaces,
  scopeFolders,
  type Whose,
  WRITABLE,
  type WritableScope,
  writableFolder,
} from "./scopes"
import { writeChanges } from "./write-changes"

export interface SkillScopeOptions extends Whose {
  /** Where to write; without it where the skill is, else in the workspace. */
  scope?: WritableScope
}

export type SkillWriteOptions = SkillScopeOptions & Writer

export interface SkillFile {
  path: string
  bytes: number
}

/**
 * The skills that agents follow: folders with a SKILL.md, in five scopes. Nothing is kept here: a skill that somebody
 * adds by hand is seen with the next question.
 */
export class Skills extends EventEmitter<{ changed: [] }> {
  constructor(private readonly places: SkillPlaces) {
    super()
  }

  catalog(whose: Whose = {}): Promise<SkillEntry[]> {
    return skillCatalog(this.places, whose)
  }

  broken(whose: Whose = {}): Promise<BrokenSkill[]> {
    return brokenSkills(this.places, whose)
  }

  async read(name: string, whose: Whose = {}) {
    const entry = await this.#entry(name, whose)
    const text = (await readOwn(entry.dir, SKILL)) ?? ""
    return { name, scope: entry.scope, path: entry.path, dir: entry.dir, text, files: await filesIn(entry.dir) }
  }

  /** Makes all of the changes or none. */
  change(operations: readonly SkillOp[], options: SkillWriteOptions = {}) {
    return this.#inTurn(async () => {
      const plan = new ChangePlan(options)
      for (const operation of operations) {
        const { name, action } = operation
        const target = await this.#target(name, options, action === "create")
        if (action !== "create" && !(await plan.hasSkill(target))) await this.#refuseReadOnly(name, options)
        await plan.add(operation, target)
      }
      await writeChanges(plan.changes)
      for (const folder of plan.made) options.createdInReview?.add(folder)
      return { ...this.folders(options), changes: plan.says }
    })
  }

  /** Copies a skill, also one that can't be changed where it is, into a scope where it can. */
  copy(name: string, { scope = "global", as = name, ...whose }: SkillScopeOptions & { as?: string } = {}) {
    return this.#inTurn(async () => {
      const source = await this.#entry(name, whose)
      checkSkillName(as, 'Pass as, such as "brand-captions".')
      const { dir } = await writableFolder(this.places, scope, whose)
      const [target, staged] = [join(dir, as), join(dir, `.${as}-${Date.now()}.copy`)]
      if (await exists(target)) {
        throw new MemoryError(`There is already a ${scope} skill ${as}. Pass as with another name, or change that one.`)
      }
      await makeFolder(dir)
      try {
        // A received project's links may lead to anything on this machine.
        const isOwn = async (path: string) => source.scope !== "project" || !(await lstat(path)).isSymbolicLink()
        const clone = constants.COPYFILE_FICLONE
        await cp(source.dir, staged, { recursive: true, dereference: true, mode: clone, filter: isOwn })
        if (as !== name) {
          const text = (await readOwn(staged, SKILL)) ?? ""
          await writeFileAtomic(join(staged, SKILL), renamed(text, as))
        }
        await rename(staged, target)
      } catch (error) {
        await rm(staged, { recursive: true, force: true })
        throw error
      }
      return { skill: as, scope, dir: target, copiedFrom: { name, scope: source.scope } }
    })
  }

  /** Keeps media that shows what a skill means. */
  async addReference(name: string, source: string, { as, ...options }: SkillScopeOptions & { as?: string } = {}) {
    const { dir, scope } = await this.writable(name, options)
    return { skill: name, scope, ...(await addReferenceTo(dir, name, source, as)) }
  }

  /** Where the skills lie that are installed from the library. */
  get libraryDir(): string {
    return scopeFolders(this.places, {}).library!.dir
  }

  /** Where the skills lie that may be changed. */
  folders(whose: Whose = {}) {
    const folders = scopeFolders(this.places, whose)
    return {
      skillsDir: folders.global!.dir,
      ...(folders.workspace && { workspaceSkillsDir: folders.workspace.dir }),
      ...(folders.project && { projectSkillsDir: folders.project.dir }),
    }
  }

  /** Writes a file that was made for a skill, and gives its place. What somebody has written there stays beside. */
  async writeSupport(
    name: string,
    file: string,
    content: string | Uint8Array,
    options: SkillScopeOptions = {},
  ): Promise<string> {
    const { dir } = await this.writable(name, options)
    const path = await ownFile(dir, supportPath(file))
    await (await madeFiles()).replace(path, content)
    return path
  }

  /** The folder of a skill that may be changed, or why this one may not. */
  async writable(name: string, options: SkillScopeOptions): Promise<{ dir: string; scope: WritableScope }> {
    const target = await this.#target(name, options)
    const dir = join(target.dir, name)
    if ((await readOwn(target.dir, join(name, SKILL))) !== null) return { dir, scope: target.scope }
    await this.#refuseReadOnly(name, options)
    const how = target.scope === "project" ? " and scope project" : ""
    throw new MemoryError(`No ${target.scope} skill ${name}. Create it first with a create operation${how}.`)
  }

  /** Whatever scope a change touches, no other comes between its checks and its writes. */
  #inTurn<T>(task: () => Promise<T>): Promise<T> {
    return serial(`skills#${scopeFolders(this.places, {}).global!.dir}`, task)
  }

  async #entry(name: string, whose: Whose): Promise<SkillEntry> {
    const found = (await this.catalog(whose)).find((entry) => entry.name === name)
    if (found) return found
    throw new MemoryError(`No skill ${name}. Use action list to see the skills there are.`)
  }

  async #target(name: string, { scope, ...whose }: SkillScopeOptions, isNew = false): Promise<Target> {
    checkSkillName(name)
    if (scope) return { name, scope, ...(await writableFolder(this.places, scope, whose)) }
    const folders = scopeFolders(this.places, whose)
    if (!isNew) {
      for (const scope of WRITABLE) {
        const folder = folders[scope]
        if (!folder || !(await exists(join(folder.dir, name, SKILL)))) continue
        await guardFolder(scope, whose)
        return { name, scope, ...folder }
      }
    }
    // Most skills are how one channel's films look, so a new one belongs to the workspace.
    return folders.workspace
      ? { name, scope: "workspace", ...folders.workspace }
      : { name, scope: "global", ...folders.global! }
  }

  async #refuseReadOnly(name: string, whose: Whose): Promise<void> {
    const scope = (await this.catalog(whose)).find((entry) => entry.name === name)?.scope
    if (scope === "library") {
      throw new MemoryError(
        `${name} is installed from the Pelmor library, which keeps it read-only and replaces it on update. Make your own copy first (operation copy, or Copy to My Skills in the Skills panel), then change the copy.`,
      )
    }
    if (scope === "builtin") {
      throw new MemoryError(
        `${name} ships with the app and is read-only. Make your own copy first (operation copy, with as set to a new name), then change the copy.`,
      )
    }
  }
}

/** Every file of a skill but its SKILL.md; links are left out. */
async function filesIn(dir: string): Promise<SkillFile[]> {
  const entries = await readdir(dir, { recursive: true, withFileTypes: true })
  const files = await Promise.all(
    entries
      .filter((entry) => entry.isFile() && entry.name !== SKILL)
      .map(async (entry) => {
        const path = join(entry.parentPath, entry.name)
        return { path: pathWithin(dir, path)!, bytes: (await stat(path)).size }
      }),
  )
  return files.sort((a, b) => a.path.localeCompare(b.path))
}
