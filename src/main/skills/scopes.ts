import { join } from "node:path"
import { ownFolder } from "../files/project/own-files"
import { MemoryError } from "../memory/memory-error"
import { sharedPaths, workspacePaths } from "../workspaces/workspace-files"

// Skills lie in five places; of two with one name the narrower counts.

export const SCOPES = ["project", "workspace", "global", "library", "builtin"] as const
export type SkillScope = (typeof SCOPES)[number]

/** What people and agents may change; the library and the app keep theirs as they are. */
export const WRITABLE = ["project", "workspace", "global"] as const
export type WritableScope = (typeof WRITABLE)[number]

/** At a project's root, so that they are versioned and travel with it. */
const PROJECT_SKILLS = "skills"

export interface SkillPlaces {
  /** The projects folder, which can change while the app runs. */
  root(): string
  /** The folder of a project's workspace, or of the open one. */
  workspaceDir(projectDir?: string): string | undefined
  /** The skills that ship with the app. */
  bundled: string
}

export interface Whose {
  projectDir?: string
  /** In place of the project's, or the open one. */
  workspaceDir?: string
}

/** Where each scope's skills lie, and its data folder, which takes those that are deleted. */
export interface ScopeFolder {
  dir: string
  data: string
}

export function scopeFolders(places: SkillPlaces, whose: Whose): Partial<Record<SkillScope, ScopeFolder>> {
  const shared = sharedPaths(places.root())
  const workspaceDir = whose.workspaceDir ?? places.workspaceDir(whose.projectDir)
  const workspace = workspaceDir ? workspacePaths(workspaceDir) : undefined
  const { projectDir } = whose
  return {
    ...(projectDir && { project: { dir: join(projectDir, PROJECT_SKILLS), data: join(projectDir, ".pelmor") } }),
    ...(workspace && { workspace: { dir: workspace.skills, data: workspace.data } }),
    global: { dir: shared.skills, data: shared.data },
    library: { dir: shared.library, data: shared.data },
    builtin: { dir: places.bundled, data: shared.data },
  }
}

/** Somebody else may have made the project, with a link in place of the folder. */
export async function guardFolder(scope: SkillScope, { projectDir }: Whose): Promise<void> {
  if (scope === "project" && projectDir) await ownFolder(projectDir, PROJECT_SKILLS)
}

export async function writableFolder(places: SkillPlaces, scope: WritableScope, whose: Whose): Promise<ScopeFolder> {
  const found = scopeFolders(places, whose)[scope]
  await guardFolder(scope, whose)
  if (found) return found
  throw new MemoryError(
    scope === "workspace"
      ? 'There is no workspace here. Use scope "global" for a skill every workspace shares.'
      : 'Project skills need a project: pass projectId, or use scope "global".',
  )
}
