import type { Projects } from "../projects/projects"
import type { Workspaces } from "../workspaces/workspaces"
import { mentionCandidates, resolveMentions } from "./resolve-mentions"
import type { Skills } from "./skills"

interface MentionServices {
  projects: Pick<Projects, "rootDir">
  workspaces: Pick<Workspaces, "get">
  skills: Pick<Skills, "catalog">
}

/** What editors of texts ask while somebody mentions something in them. */
export function mentionHandlers({ projects, workspaces, skills }: MentionServices) {
  const places = { root: () => projects.rootDir, workspace: (id: string) => workspaces.get(id), skills }
  return {
    "workspace:mention-candidates": (workspace: string) => mentionCandidates(places, workspace),
    "workspace:resolve-mentions": (workspace: string, text: string) => resolveMentions(places, workspace, `${text}`),
  }
}
