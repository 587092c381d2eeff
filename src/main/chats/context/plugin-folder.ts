import { readdir, rm, symlink } from "node:fs/promises"
import { join } from "node:path"
import { jsonText } from "../../files/json"
import { makeFolder } from "../../files/paths"
import { serial } from "../../files/serial"
import { writeFileAtomic } from "../../files/write-file"
import { SKILL_NAME } from "../../projects/settings"
import type { SkillEntry } from "../../skills/catalog"

/** Several chats that start together share one build. */
const FRESH_MS = 30_000

/**
 * Claude Code runs what a skill's front matter and text name: hooks, commands, the files behind an "@". Skills come from
 * anybody, so it loads one of ours for each, which leads to the text itself: that is read like any other file.
 */
const SKILL_FOLDER = "skill"
const leadTo = ({ name, description }: SkillEntry) => `---
name: ${name}
description: ${JSON.stringify(description)}
---

Read ${SKILL_FOLDER}/SKILL.md in this skill's base directory with your file tool, and follow it. The files that it names are relative to its own folder.
`

/** Folders through which Claude Code knows of every skill by itself: one for each project. */
export class PluginFolders {
  readonly #built = new Map<string, { atMs: number; dir: Promise<string | undefined> }>()

  constructor(
    private readonly root: string,
    private readonly version: string,
  ) {}

  /** None when there are no skills, or no folder could be made. */
  async for(project: string | undefined, skills: readonly SkillEntry[]): Promise<string | undefined> {
    const key = project ?? "_workspace"
    const known = this.#built.get(key)
    if (known && performance.now() - known.atMs < FRESH_MS) return known.dir
    const folder = join(this.root, key)
    const dir = serial(folder, () => buildPluginDir(folder, skills, this.version)).catch(() => undefined)
    this.#built.set(key, { atMs: performance.now(), dir })
    return dir
  }
}

export async function buildPluginDir(
  dir: string,
  skills: readonly SkillEntry[],
  version: string,
): Promise<string | undefined> {
  // A skill's own text names its folder, and a received project may have written it.
  const wanted = skills.filter(({ name }) => SKILL_NAME.test(name))
  if (wanted.length === 0) return undefined
  const description = "Pelmor's skills: its own, the workspace's and the project's."
  await writeFileAtomic(join(dir, ".claude-plugin", "plugin.json"), jsonText({ name: "pelmor", version, description }))
  const leads = join(dir, "skills")
  await makeFolder(leads)
  // A link is removed as such, and what it leads to stays.
  for (const name of await readdir(leads)) await rm(join(leads, name), { recursive: true, force: true })
  for (const skill of wanted) {
    await writeFileAtomic(join(leads, skill.name, "SKILL.md"), leadTo(skill))
    await symlink(skill.dir, join(leads, skill.name, SKILL_FOLDER), "junction")
  }
  return dir
}
