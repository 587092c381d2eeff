/*
 * Turns the skills into a text with one line for each, after the rules for using them. Skills that
 * the project lists come first and in its order, because the text tells the agent that the earlier
 * one wins when two disagree. The others keep the order in which they were given.
 */
import type { SkillEntry } from "../../skills/catalog"
import { FOREIGN_NOTE } from "../../skills/project-skills"

// Every skill that an agent may use, as it reads them when its session begins.

const USED =
  "This project uses the skills marked (use): read each one's SKILL.md and the example projects in its examples/ folder before editing, and follow them together. Where they disagree, the user's words win, then the skill listed first."
const HOW = `Skills: when a task matches a skill's description, read its SKILL.md before proceeding, and resolve relative \
references from that file's folder. A skill marked (project) belongs to this project and comes before any other; one \
marked (workspace) is this creator's own and comes next. A skill's references/ hold example videos with a sidecar .md \
and frame strips, its motion/ holds reusable animation markup with a strip of it moving, and its examples/ hold whole \
finished projects: read those rather than the videos.`

/** `used` are the names that the project lists, in its order. */
export function skillCatalogText(skills: readonly SkillEntry[], used: readonly string[] = []): string {
  // Without skills there is no heading either, so the caller gets an empty text that it can leave
  // out.
  if (skills.length === 0) return ""
  // Goes through the names and not the skills, which keeps the project's order. A name without a
  // matching skill vanishes: with skills a and b and `used` of b and x, b is listed as used and a
  // follows among the others.
  const first = used.flatMap((name) => skills.find((skill) => skill.name === name) ?? [])
  // Compares by object, which works because `first` holds the very entries that `find` took from
  // `skills`.
  const others = skills.filter((skill) => !first.includes(skill))
  // Quoting as JSON escapes line breaks and quotes, so a description can't spill over into a line
  // that looks like another skill.
  const line = ({ name, description, path }: SkillEntry, mark: string) =>
    `- ${JSON.stringify(name)}${mark}: ${JSON.stringify(description)} - ${JSON.stringify(path)}`
  return [
    ...(first.length > 0 ? [USED] : []),
    HOW,
    ...(skills.some(({ scope }) => scope === "project") ? [FOREIGN_NOTE] : []),
    ...first.map((skill) => line(skill, " (use)")),
    ...others.map((skill) => line(skill, ["project", "workspace"].includes(skill.scope) ? ` (${skill.scope})` : "")),
  ].join("\n")
}
