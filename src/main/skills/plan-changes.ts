/*
 * Turns a batch of skill operations into a list of file changes without writing anything. Each
 * call to add checks what the writer may do, validates the text and then records the outcome
 * twice: among the pending texts, which later operations read before the disk, and in the changes
 * for whoever writes them. Operations have to be added in order and each awaited, since a later
 * one may rest on what an earlier one leaves. One that is refused throws before it has recorded
 * anything of its own.
 */
import { join } from "node:path"
import { ifMissing } from "../files/if-missing"
import { ownFolder, readOwn } from "../files/project/own-files"
import { MemoryError } from "../memory/memory-error"
import { checkSkillText, checkSupportSize, patched, SKILL, type SkillOp, supportPath } from "./operations"
import type { ScopeFolder, WritableScope } from "./scopes"
import type { SkillChange } from "./write-changes"

export interface Writer {
  /** The changes come from a chat's background review, which may only change what it made itself. */
  review?: boolean
  /** The folders of the skills that this review made. */
  createdInReview?: Set<string>
  /** What the writer last read, by `<name>/<file>`; null for no file. */
  expect?: ReadonlyMap<string, string | null>
}

/** A skill's own folder, in one of the scopes that may be written. */
export interface Target extends ScopeFolder {
  name: string
  scope: WritableScope
}

/** What a batch of operations comes to. Nothing is written yet, and each sees what those before it will leave. */
export class ChangePlan {
  /**
   * In the order they were added. An entry with text is a write, one without it a removal, and one
   * with a folder stands for a whole deleted skill.
   */
  readonly changes: SkillChange[] = []
  /** The folders of new skills. */
  readonly made = new Set<string>()
  /** What to tell of each. */
  readonly says: string[] = []
  /** By their full paths. */
  readonly #texts = new Map<string, string | null>()

  constructor(private readonly writer: Writer) {}

  /**
   * A skill exists when its SKILL.md does, so one created earlier in the batch counts already and
   * one deleted earlier no longer does.
   */
  async hasSkill(target: Target): Promise<boolean> {
    return (await this.#read(target, SKILL)) !== null
  }

  async add(operation: SkillOp, target: Target): Promise<void> {
    await this.#checkWriter(operation, target)
    const archive = await ownFolder(target.data, "skills-archive")
    const { name } = operation
    const change = (file: string, text: string | null) => {
      // Full paths keep skills of one name in two scopes apart.
      this.#texts.set(join(target.dir, name, file), text)
      const where = { home: target.dir, path: join(name, file), archive }
      // An empty text is still a write; only null means removal.
      this.changes.push(text === null ? where : { ...where, text })
    }
    switch (operation.action) {
      case "create":
        if (await this.hasSkill(target)) {
          throw new MemoryError(`Skill ${name} already exists. Use patch or rewrite to change it.`)
        }
        checkSkillText(name, operation.content)
        change(SKILL, operation.content)
        this.made.add(join(target.dir, name))
        this.says.push(`created ${name}`)
        break
      case "rewrite":
        await this.#requireSkill(target)
        checkSkillText(name, operation.content)
        change(SKILL, operation.content)
        this.says.push(`rewrote ${name}`)
        break
      case "patch": {
        const { filePath = SKILL } = operation
        const file = pathOf(filePath)
        // Read through the plan, so that of two patches to one file the second looks for its
        // oldString in what the first left.
        const text = await this.#read(target, file)
        if (text === null) {
          throw new MemoryError(
            `No file ${filePath} in ${name}. Use action read to see the skill, or write_file to add it.`,
          )
        }
        const next = patched(text, operation, `${name}/${filePath}`)
        // The whole result is checked, since even a small replacement can break the frontmatter or
        // the name in it.
        if (file === SKILL) checkSkillText(name, next)
        change(file, next)
        this.says.push(`patched ${name}/${filePath}`)
        break
      }
      case "write_file":
        await this.#requireSkill(target)
        checkSupportSize(operation.filePath, operation.fileContent)
        change(supportPath(operation.filePath), operation.fileContent)
        this.says.push(`wrote ${name}/${operation.filePath}`)
        break
      case "remove_file":
        change(supportPath(operation.filePath), null)
        this.says.push(`removed ${name}/${operation.filePath}`)
        break
      case "delete":
        await this.#requireSkill(target)
        // From here on hasSkill says no, so a create of the same name may follow in the batch,
        // while a rewrite is refused.
        this.#texts.set(join(target.dir, name, SKILL), null)
        this.changes.push({ folder: join(target.dir, name), archive })
        this.says.push(`deleted ${name} (archived)`)
    }
  }

  async #read({ dir, name }: Target, file: string): Promise<string | null> {
    const planned = this.#texts.get(join(dir, name, file))
    // Here undefined means that the plan hasn't touched the file and the disk decides, while null
    // means that the plan removes it.
    return planned === undefined ? readOwn(dir, join(name, file)).catch(ifMissing(null)) : planned
  }

  async #requireSkill(target: Target): Promise<void> {
    if (await this.hasSkill(target)) return
    throw new MemoryError(`No skill ${target.name}. Use action list to see the skills, or create to make it.`)
  }

  /** Nobody overwrites what they haven't seen, and a review nothing that others made. */
  async #checkWriter(operation: SkillOp, target: Target): Promise<void> {
    const { review, createdInReview, expect } = this.writer
    const { name, action } = operation
    if (action === "rewrite" || action === "write_file") {
      const file = action === "write_file" ? operation.filePath : SKILL
      const label = `${name}/${file}`
      const read = expect?.get(label)
      // A file that the writer said nothing about isn't compared. Null is compared like a text:
      // the writer saw no file, so finding one is a conflict.
      if (read !== undefined && read !== (await this.#read(target, pathOf(file)))) {
        throw new MemoryError(
          `${label} changed on disk since it was read. Read it again, or overwrite it.`,
          {},
          "conflict",
        )
      }
    }
    const folder = join(target.dir, name)
    // The folder decides, not the name: having made reels in the workspace gives no right to the
    // project's reels. A create passes here because it refuses existing skills itself.
    if (review && action !== "create" && !this.made.has(folder) && !createdInReview?.has(folder)) {
      throw new MemoryError(
        "A background review may only change skills it created. Say what should change in your reply instead.",
      )
    }
  }
}

const pathOf = (file: string) => (file === SKILL ? SKILL : supportPath(file))
