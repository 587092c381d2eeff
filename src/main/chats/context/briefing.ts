import type { ChatMeta, SendMessage } from "../../../shared/chat/chat"
import { ifUnreadable } from "../../files/if-missing"
import { readOwn } from "../../files/project/own-files"
import { type Hold, holdOf } from "../../harness/folder-rule/confinement"
import type { HarnessRegistry } from "../../harness/registry"
import type { Memory } from "../../memory/memory"
import { agentNotes } from "../../projects/new/agents-guide"
import type { Projects } from "../../projects/projects"
import type { SkillEntry } from "../../skills/catalog"
import { projectSkills } from "../../skills/project-skills"
import { mentionLine, resolveMentions } from "../../skills/resolve-mentions"
import type { Skills } from "../../skills/skills"
import type { Overwrites } from "../../versions/overwrites"
import { readIdentity, readMeta } from "../../workspaces/workspace-files"
import type { Workspaces } from "../../workspaces/workspaces"
import { workspaceOfChat } from "./chat-workspace"
import { sessionInstructions, type WorkspaceBrief } from "./instructions"
import { composedText, userEditsBlock } from "./message"
import { skillCatalogText } from "./skill-list"
import { viewerIdentity, viewerLabel, viewerSentence } from "./viewer"

const USER_EDITS = "Your edits"

export interface BriefingPlace {
  projects: Projects
  workspaces: Workspaces
  memory: Memory
  skills: Skills
  overwrites: Pick<Overwrites, "take">
  harnesses: Pick<HarnessRegistry, "resolve">
  /** The app's handbook. */
  docsDir: string
}

export interface Composed {
  /** The message as the agent reads it. */
  text: string
  /** The chips on the person's message. */
  labels: string[]
  /** What counts as told to the agent once it has the message. */
  told: Pick<ChatMeta, "editSeq" | "lastContext">
}

/** What agents are told besides the person's words. */
export class Briefing {
  constructor(private readonly place: BriefingPlace) {}

  /** For a session that begins. What can't be had is left out. */
  async session(meta: ChatMeta): Promise<{ instructions: string; catalog: string; skills: SkillEntry[] }> {
    const { projects, workspaces, memory, docsDir } = this.place
    const project = this.#project(meta.projectId)
    const workspace = workspaceOfChat(meta, workspaces)
    const home = workspace?.dir ?? workspaces.current()?.dir ?? projects.rootDir
    const [remembered, notes, film, brief, { skills, used }, hold] = await Promise.all([
      memory.snapshot(workspace?.dir).catch(ifUnreadable("")),
      agentNotes(project?.dir ?? home).catch(ifUnreadable("")),
      project && readOwn(project.dir, "brief.md").catch(ifUnreadable("")),
      workspace && this.#workspaceBrief(workspace),
      this.#skills(project?.dir, workspace?.dir),
      this.#holdOf(meta),
    ])
    const facts = { project, home, notes, film: film ?? "", workspace: brief, docsDir, memory: remembered, hold }
    return { instructions: sessionInstructions(facts), catalog: skillCatalogText(skills, used), skills }
  }

  /** For one message. In a running turn, what is written from outside the app is the agent's own work. */
  compose(meta: ChatMeta, { text, attachments, viewer, brief }: SendMessage, inTurn = false): Composed {
    const context: string[] = []
    const labels: string[] = []
    let { lastContext } = meta
    if (viewer?.projectId && !viewer.dismissed && viewerIdentity(viewer) !== lastContext) {
      lastContext = viewerIdentity(viewer)
      context.push(viewerSentence(viewer, this.#project(viewer.projectId)?.dir))
      labels.push(viewerLabel(viewer))
    }
    if (brief) {
      context.push(brief.text)
      labels.push(brief.label)
    }
    const editSeq = { ...meta.editSeq }
    const edits = Object.keys(editSeq).flatMap((id) => this.#userEdits(meta, id, editSeq, inTurn))
    // A turn often ends with the write that took something along.
    context.push(...edits, ...this.place.overwrites.take(meta.id))
    if (edits.length > 0) labels.push(USER_EDITS)
    return { text: composedText(text, attachments, context), labels, told: { editSeq, lastContext } }
  }

  /** What a message names, for the agent to find it. A "#" may as well begin a hashtag, so what is nothing is left out. */
  async mentioned(meta: ChatMeta, text: string): Promise<string> {
    const projectDir = this.#project(meta.projectId)?.dir
    const workspace = workspaceOfChat(meta, this.place.workspaces)
    const found = workspace
      ? await resolveMentions({ ...this.#places(), projectDir }, workspace.id, text).catch(ifUnreadable([]))
      : []
    const lines = found.filter(({ broken }) => !broken).map(mentionLine)
    return lines.length > 0 ? ["Mentioned above:", ...lines].join("\n") : ""
  }

  #userEdits(meta: ChatMeta, id: string, editSeq: Record<string, number>, inTurn: boolean): string[] {
    const project = this.#project(id)
    if (!project) return []
    const since = editSeq[id]!
    const outsideAfter = inTurn ? Number.MAX_SAFE_INTEGER : Math.max(since, meta.turnEndSeq?.[id] ?? 0)
    const seen = this.place.projects.userEditsSince(id, since, { outsideAfter })
    editSeq[id] = seen.seq
    return [userEditsBlock(project.dir, seen)].filter(Boolean)
  }

  #project(id: string | undefined) {
    return this.place.projects.records.find((project) => project.id === id)
  }

  async #workspaceBrief({ id, name, dir }: { id: string; name: string; dir: string }): Promise<WorkspaceBrief> {
    const [{ text: identity, truncated }, meta] = await Promise.all([readIdentity(dir), readMeta(dir)])
    const mentions = await resolveMentions(this.#places(), id, identity).catch(ifUnreadable([]))
    return { name, dir, identity, truncated, accounts: meta?.accounts ?? [], mentions: mentions.map(mentionLine) }
  }

  #places() {
    const { projects, workspaces, skills } = this.place
    return { root: () => projects.rootDir, workspace: (id: string) => workspaces.get(id), skills }
  }

  async #skills(projectDir?: string, workspaceDir?: string): Promise<{ skills: SkillEntry[]; used: string[] }> {
    const { skills } = this.place
    if (projectDir) {
      const found = await projectSkills(skills, projectDir).catch(ifUnreadable(undefined))
      if (found) return { skills: found.catalog, used: found.used.map(({ name }) => name) }
    }
    return { skills: await skills.catalog({ workspaceDir }).catch(ifUnreadable([])), used: [] }
  }

  async #holdOf({ harness }: ChatMeta): Promise<Hold> {
    const found = await this.place.harnesses.resolve(harness).catch(() => undefined)
    return found ? holdOf(harness, found) : { isCaged: false, commands: false }
  }
}
