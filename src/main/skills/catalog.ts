import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { readOwn } from "../files/own-files"
import { SKILL_NAME } from "../projects/settings"
import { frontmatter } from "./frontmatter"
import { DESC_MAX } from "./operations"
import {
  guardFolder,
  SCOPES,
  type ScopeFolder,
  type SkillPlaces,
  type SkillScope,
  scopeFolders,
  type Whose,
} from "./scopes"

/** A skill as agents see it in a list. */
export interface SkillEntry {
  name: string
  description: string
  /** Its SKILL.md. */
  path: string
  dir: string
  scope: SkillScope
  /** It ships with the app. */
  bundled: boolean
  /** Where a skill lies that has the same name and is hidden by this one. */
  shadows?: SkillScope
}

/** Every skill that counts for a project and its workspace, each name once, the narrowest scope first. */
export async function skillCatalog(places: SkillPlaces, whose: Whose = {}): Promise<SkillEntry[]> {
  const folders = scopeFolders(places, whose)
  const layers = await Promise.all(
    SCOPES.toReversed().map(async (scope) => {
      const isOwn = await guardFolder(scope, whose).then(
        () => true,
        () => false,
      )
      return isOwn && folders[scope] ? skillsIn(folders[scope], scope) : []
    }),
  )
  const found = new Map<string, SkillEntry>()
  for (const entry of layers.flat()) {
    const hidden = found.get(entry.name)
    found.set(entry.name, hidden ? { ...entry, shadows: hidden.scope } : entry)
  }
  const rank = ({ scope }: SkillEntry) => SCOPES.indexOf(scope)
  return [...found.values()].sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name))
}

async function skillsIn({ dir }: ScopeFolder, scope: SkillScope): Promise<SkillEntry[]> {
  const names = await readdir(dir).catch(() => [])
  const entries = await Promise.all(
    names
      // Copies on their way and skills on their way out have a name that begins with a dot.
      .filter((name) => !name.startsWith("."))
      .sort()
      .map(async (folder): Promise<SkillEntry[]> => {
        const text = await readOwn(dir, join(folder, "SKILL.md")).catch(() => null)
        const { name = "", description = "" } = frontmatter(text ?? "") ?? {}
        // Others join the name to a path, and a received project may have written it.
        if (!SKILL_NAME.test(name) || !description) return []
        const path = join(dir, folder, "SKILL.md")
        const entry = { name, description: description.slice(0, DESC_MAX), path, dir: join(dir, folder), scope }
        return [{ ...entry, bundled: scope === "builtin" }]
      }),
  )
  return entries.flat()
}
