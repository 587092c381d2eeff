import { readdir, rm, symlink } from "node:fs/promises"
import { join } from "node:path"
import { keyOf, remember } from "../../../shared/remember"
import { jsonText } from "../../files/content/json"
import { sha1 } from "../../files/content/sums"
import { ifUnreadable } from "../../files/if-missing"
import { makeFolder } from "../../files/paths"
import { writeFileAtomic } from "../../files/writing/write-file"
import { SKILL_NAME } from "../../projects/settings"
import type { SkillEntry } from "../../skills/catalog"

type LedTo = Pick<SkillEntry, "name" | "description" | "dir">

/**
 * Claude Code runs what a skill's front matter and text name: hooks, commands, the files behind an "@". Skills come from
 * anybody, so it loads one of ours for each, which leads to the text itself: that is read like any other file.
 */
const SKILL_FOLDER = "skill"
const leadTo = ({ name, description }: LedTo) => `---
name: ${name}
description: ${JSON.stringify(description)}
---

Read ${SKILL_FOLDER}/SKILL.md in this skill's base directory with your file tool, and follow it. The files that it names are relative to its own folder.
`

/** Folders through which Claude Code knows of every skill by itself: one for each set of skills. */
export class PluginFolders {
  #cleared: Promise<void> | undefined

  constructor(
    private readonly root: string,
    private readonly version: string,
  ) {}

  /** None when there are no skills, or no folder could be made. */
  async for(skills: readonly SkillEntry[]): Promise<string | undefined> {
    return this.#built({ skills: skills.map(({ name, description, dir }) => ({ name, description, dir })) }).catch(
      ifUnreadable(undefined),
    )
  }

  readonly #built = remember(async (inputs: { skills: LedTo[] }) => {
    // What the last run left there.
    this.#cleared ??= rm(this.root, { recursive: true, force: true }).catch(() => {})
    await this.#cleared
    return buildPluginDir(join(this.root, sha1(keyOf(inputs)).slice(0, 16)), inputs.skills, this.version)
  })
}

export async function buildPluginDir(
  dir: string,
  skills: readonly LedTo[],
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
