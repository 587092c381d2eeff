import { join, relative } from "node:path"
import { z } from "zod"
import { Failure, invalidInput } from "../../shared/failure"
import type { Tool } from "../calls/tool"
import { isBelow } from "../files/paths"
import { readOwn } from "../files/project/own-files"
import type { Projects } from "../projects/projects"
import type { Workspaces } from "../workspaces/workspaces"
import type { SkillLibrary } from "./library/skill-library"
import type { MaterialUses } from "./material/file-operations"
import { openSkillExample } from "./open-skill-example"
import { mentionCandidates, resolveMentions } from "./resolve-mentions"
import type { Skills } from "./skills"
import { skillTools } from "./tools"

interface MentionServices {
  projects: Pick<Projects, "rootDir" | "records">
  workspaces: Pick<Workspaces, "get">
  skills: Pick<Skills, "catalog">
}

/** What editors of texts ask while somebody mentions something in them. */
export function mentionHandlers({ projects, workspaces, skills }: MentionServices) {
  const places = { root: () => projects.rootDir, workspace: (id: string) => workspaces.get(id), skills }
  return {
    "workspace:mention-candidates": (workspace: string, project?: string) => {
      const projectDir = projects.records.find(({ id }) => id === project)?.dir
      return mentionCandidates({ ...places, projectDir }, workspace)
    },
    "workspace:resolve-mentions": (workspace: string, text: string) => resolveMentions(places, workspace, `${text}`),
  }
}

const CALL_TIMEOUT_MS = 20 * 60_000

const text = (value: unknown) => (typeof value === "string" ? value : "")

/** The editor's page changes skills by the agents' own tool, so both are told the same. */
export function skillHandlers(uses: MaterialUses) {
  const { skills, projects } = uses
  const [skill] = skillTools(uses) as [Tool]

  const call = async (given: unknown, expect?: ReadonlyMap<string, string | null>) => {
    const read = z.object(skill.input).safeParse(given ?? {})
    if (!read.success) throw invalidInput(z.prettifyError(read.error))
    const signal = AbortSignal.timeout(CALL_TIMEOUT_MS)
    return skill.run(read.data, { signal, progress() {}, mcpUrl: "", expect })
  }
  const dirOf = (project: string | null) =>
    project && projects.ids().includes(project) ? projects.get(project).dir : undefined

  return {
    "skills:call": (given: unknown) => call(given),
    "skills:file": async (project: string | null, name: string, file: string) => {
      const { dir, scope } = await skills.read(text(name), { projectDir: dirOf(project) })
      const path = join(dir, text(file))
      if (!isBelow(dir, path)) throw new Failure("blocked", "That file is outside the skill's folder.")
      const content = await readOwn(dir, text(file))
      if (content === null) throw new Failure("not-found", `${name} has no file ${file}.`)
      const readOnly = scope === "builtin" || scope === "library"
      return { text: content, readOnly, scope, path }
    },
    "skills:open-example": (project: string | null, name: string, slug: string) =>
      openSkillExample(uses, text(name), text(slug), dirOf(project)),
    /** A save over what somebody else wrote meanwhile answers why, for the person to decide. */
    "skills:write": async (
      project: string | null,
      name: string,
      file: string,
      content: string,
      expected?: string | null,
    ) => {
      const path = relative(".", text(file))
      const operation =
        path === "SKILL.md"
          ? { action: "rewrite", name, content }
          : { action: "write_file", name, filePath: path, fileContent: content }
      const expect = expected === undefined ? undefined : new Map([[`${name}/${path}`, expected]])
      const projectId = project ?? undefined
      return call({ operations: [operation], ...(projectId && { projectId }) }, expect).catch((error) => {
        if (error instanceof Failure && error.code === "conflict") return { conflict: error.message }
        throw error
      })
    },
  }
}

export function skillLibraryHandlers({ skillLibrary }: { skillLibrary: SkillLibrary }) {
  return {
    "skill-library:view": () => skillLibrary.view(),
    "skill-library:check": () => skillLibrary.check(),
    "skill-library:install": (name: string) => skillLibrary.install(text(name)),
    "skill-library:remove": (name: string) => skillLibrary.remove(text(name)),
  }
}
