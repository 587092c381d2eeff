import { z } from "zod"
import { invalidInput } from "../../shared/failure"
import { projectIdField } from "../calls/fields"
import { type Tool, type ToolContext, tool } from "../calls/tool"
import { requireProject } from "../projects/known-project"
import type { Projects } from "../projects/projects"
import type { Version } from "./history/version"
import type { Versions } from "./versions"
import type { VersionWritten } from "./write-version"

const ACTIONS = ["list", "save", "restore", "branch", "switch"] as const

const AUTHOR = "Agent"
const NEXT = "Read the files again before editing; context shows whether it compiles."

interface Asked {
  title?: string
  version?: string
  branch?: string
  limit?: number
}

export const versionTools = ({ projects, versions }: { projects: Projects; versions: Versions }): Tool[] => [
  tool({
    name: "versions",
    title: "Save and restore versions",
    description:
      'A project\'s history: its source with the footage that it plays. Pelmor saves a version before and after an agent\'s work by itself; save one under a name when something is done or before you try something large. "restore" goes back to one and saves the present state first. "branch" starts another line of work from here, "switch" changes to one. Never use raw git in a project.',
    example: { projectId: "teaser", action: "save", title: "First cut" },
    input: {
      projectId: projectIdField,
      action: z.enum(ACTIONS).optional().describe('What to do. Defaults to "list".'),
      title: z.string().optional().describe('For "save": a few words naming what this version holds.'),
      version: z.string().optional().describe('For "restore": a version\'s id, from "list".'),
      branch: z
        .string()
        .optional()
        .describe('For "branch" the new branch\'s name, for "switch" one of those of "list".'),
      limit: z.number().int().min(1).optional().describe('For "list": how many versions. Defaults to 20.'),
    },
    run({ projectId, action = "list", ...asked }, context) {
      return actions[action](versions, requireProject(projects, projectId).id, asked, context)
    },
  }),
]

type Action = (versions: Versions, id: string, asked: Asked, context: ToolContext) => Promise<object>

const actions: Record<(typeof ACTIONS)[number], Action> = {
  async list(versions, id, { limit = 20 }) {
    const { branch, branches, head, versions: listed } = await versions.view(id, limit)
    return {
      branch,
      branches,
      current: head && short(head),
      versions: listed.map(row),
      ...(listed.at(-1)?.parent && { older: "Pass a higher limit to see them." }),
    }
  },

  async save(versions, id, { title }) {
    const named = given(title, 'Pass title, a few words naming what this version holds ("Captions done").')
    const saved = await versions.save(id, { title: named, kind: "save", author: AUTHOR })
    return { saved: saved && row(saved), ...(saved?.note && { note: saved.note }) }
  },

  async restore(versions, id, asked, { chatId }) {
    const target = given(asked.version, 'Pass version, an id from action "list".')
    const { restored, version, ...written } = await versions.restore(id, target, { author: AUTHOR, chat: chatId })
    return { restored: row(restored), version: row(version), ...facts(written) }
  },

  branch(versions, id, { branch }) {
    return versions.branch(id, given(branch, "Pass branch, the new branch's name."), { author: AUTHOR })
  },

  async switch(versions, id, asked, { chatId }) {
    const name = given(asked.branch, 'Pass branch, one of the names action "list" returns.')
    const { branch, ...written } = await versions.switch(id, name, { author: AUTHOR, chat: chatId })
    return { branch, ...facts(written) }
  },
}

function given(value: string | undefined, sentence: string): string {
  if (value?.trim()) return value
  throw invalidInput(sentence)
}

const facts = ({ written, missing }: VersionWritten) => ({
  filesWritten: written.length,
  ...(missing.length > 0 && { footageMissing: missing }),
  next: NEXT,
})

const row = ({ id, title, kind, author, at }: Version) => ({
  id: short(id),
  title,
  kind,
  author,
  at: new Date(at).toISOString(),
})

const short = (id: string) => id.slice(0, 7)
