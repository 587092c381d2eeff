import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { beginningOf } from "../../shared/text/beginning"
import { ifUnreadable } from "../files/if-missing"
import { readOwn } from "../files/project/own-files"
import { SKILL_NAME } from "../projects/settings"
import { frontmatter } from "./frontmatter"
import { DESC_MAX, SKILL } from "./operations"
import {
  guardFolder,
  SCOPES,
  type ScopeFolder,
  type SkillPlaces,
  type SkillScope,
  scopeFolders,
  type Whose,
  WRITABLE,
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

/** A folder whose SKILL.md agents can't be told of. */
export interface BrokenSkill {
  folder: string
  dir: string
  scope: SkillScope
  /** What to mend, as a sentence. */
  problem: string
}

/** What lies among the skills of people and can't be read as one. */
export async function brokenSkills(places: SkillPlaces, whose: Whose = {}): Promise<BrokenSkill[]> {
  const layers = await layersOf(places, whose, WRITABLE)
  return layers.flat().filter((found) => "problem" in found)
}

/** Every skill that counts for a project and its workspace, each name once, the narrowest scope first. */
export async function skillCatalog(places: SkillPlaces, whose: Whose = {}): Promise<SkillEntry[]> {
  const layers = await layersOf(places, whose, SCOPES.toReversed())
  const found = new Map<string, SkillEntry>()
  for (const entry of layers.flat()) {
    if ("problem" in entry) continue
    const hidden = found.get(entry.name)
    found.set(entry.name, hidden ? { ...entry, shadows: hidden.scope } : entry)
  }
  const rank = ({ scope }: SkillEntry) => SCOPES.indexOf(scope)
  return [...found.values()].sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name))
}

async function layersOf(places: SkillPlaces, whose: Whose, scopes: readonly SkillScope[]) {
  const folders = scopeFolders(places, whose)
  return Promise.all(
    scopes.map(async (scope) => {
      const isOwn = await guardFolder(scope, whose).then(
        () => true,
        () => false,
      )
      return isOwn && folders[scope] ? skillsIn(folders[scope], scope) : []
    }),
  )
}

async function skillsIn({ dir }: ScopeFolder, scope: SkillScope): Promise<(SkillEntry | BrokenSkill)[]> {
  const names = await readdir(dir).catch(ifUnreadable([]))
  const entries = await Promise.all(
    names
      // Copies on their way and skills on their way out have a name that begins with a dot.
      .filter((name) => !name.startsWith("."))
      .sort()
      .map(async (folder): Promise<(SkillEntry | BrokenSkill)[]> => {
        const place = { dir: join(dir, folder), scope }
        const text = await readOwn(dir, join(folder, SKILL)).catch(({ message }: Error) => ({ problem: message }))
        if (text === null) return []
        if (typeof text === "object") return [{ folder, ...place, ...text }]
        const { name = "", description = "" } = frontmatter(text) ?? {}
        const problem = problemOf(text, name, description)
        if (problem) return [{ folder, ...place, problem }]
        const path = join(place.dir, SKILL)
        const entry = { name, description: beginningOf(description, DESC_MAX), path, ...place }
        return [{ ...entry, bundled: scope === "builtin" }]
      }),
  )
  return entries.flat()
}

function problemOf(text: string, name: string, description: string): string | undefined {
  if (!frontmatter(text))
    return "Its SKILL.md has to begin with a line ---, then name: and description:, then --- again."
  // Others join the name to a path, and a received project may have written it.
  if (!SKILL_NAME.test(name)) return "The name: in its SKILL.md has to be lowercase letters, digits and hyphens."
  return description ? undefined : "Its SKILL.md has no description:, which tells agents when to use it."
}
