import { z } from "zod"
import { invalidInput } from "../../shared/failure"
import { optionalProjectId } from "../calls/fields"
import { type Tool, tool } from "../calls/tool"
import { requireProject } from "../projects/known-project"
import type { Projects } from "../projects/projects"
import type { Workspaces } from "../workspaces/workspaces"
import type { MemoryOp } from "./entries"
import type { Memory } from "./memory"
import { MemoryError } from "./memory-error"

const operation = { content: z.string().optional(), oldText: z.string().optional() }
const actionField = z.enum(["add", "replace", "remove"])

export const memoryTools = (uses: { memory: Memory; projects: Projects; workspaces: Workspaces }): Tool[] => [
  tool({
    name: "memory",
    title: "Remember the user",
    description:
      "Reads and changes what agents remember: target user is who the user is, target memory holds facts about their setup in this workspace. Both are short files that the user reads too. Write declarative facts that will still hold next month, never instructions or a task's progress. Without an action it reads both.",
    example: { target: "user", action: "add", content: "Ana writes subtitles in lower case." },
    input: {
      target: z.enum(["user", "memory"]).optional(),
      projectId: optionalProjectId,
      action: z.enum(["read", "add", "replace", "remove"]).optional(),
      content: operation.content.describe("The new entry's text, for add and replace."),
      oldText: operation.oldText.describe("A piece of the entry that is meant, for replace and remove."),
      operations: z
        .array(z.strictObject({ action: actionField, ...operation }))
        .optional()
        .describe("Several changes at once: all of them land, or none."),
    },
    async run({ target, projectId, action, content, oldText, operations }, context) {
      const { memory, projects, workspaces } = uses
      const own = projectId ? workspaces.of(requireProject(projects, projectId).dir) : context.workspace
      const workspace = own ?? workspaces.of()
      if (action === "read" || (!action && !operations)) {
        const [user, facts] = await Promise.all([memory.read("user"), memory.read("memory", workspace?.dir)])
        return { user, memory: facts, ...(workspace && { workspace: workspace.name }) }
      }
      if (!target) {
        throw invalidInput('Pass target: "user" for who the user is, or "memory" for facts about their setup.')
      }
      const asked = operations ?? (action ? [{ action, content, oldText }] : [])
      if (asked.length === 0) {
        throw invalidInput("Say what to change: pass action with its fields, or a list in operations.")
      }
      try {
        return await memory.change(target, asked.map(checked), workspace?.dir)
      } catch (error) {
        // The agent reads what there is and tries again.
        if (!(error instanceof MemoryError)) throw error
        return { success: false, target, message: error.message, ...error.extra }
      }
    },
  }),
]

function checked({ action, content, oldText }: { action: string; content?: string; oldText?: string }): MemoryOp {
  if (action !== "remove" && content === undefined) {
    throw invalidInput(`${action} needs content: pass the text of the entry.`)
  }
  if (action !== "add" && oldText === undefined) {
    throw invalidInput(`${action} needs oldText: pass a piece of the entry to change.`)
  }
  return { action, content, oldText } as MemoryOp
}
