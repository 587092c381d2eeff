import { ifUnreadable } from "../files/if-missing"
import type { Skills } from "./skills"

/** What an agent from outside learns of skills as it connects: where they are, whose, and which there are. */
export async function skillInstructions(skills: Pick<Skills, "catalog" | "folders" | "libraryDir">): Promise<string> {
  const { skillsDir } = skills.folders()
  const rules = `Skills in ${skillsDir} are shared across projects; write them with the skill tool. A project can also have its own skills, in its skills/ folder, and can list the skills it uses (any scope, in its package.json): the open and context results name both, and you follow the ones marked use. Project skills come before global ones of the same name, and skill with projectId reads and writes them. Skills installed from the Pelmor library (${skills.libraryDir}) and Pelmor's own (pelmor-*) are read-only: to change one, copy it with the skill tool first, and only when the user asks.`
  const found = await skills.catalog().catch(ifUnreadable([]))
  if (found.length === 0) return rules
  const rows = found.map(({ name, description, path }) =>
    [`- ${JSON.stringify(name)}: ${JSON.stringify(description)}`, JSON.stringify(path)].join(" - "),
  )
  return `${rules}

When a task matches a skill description, read its SKILL.md before proceeding. Resolve relative references from that file's directory.
${rows.join("\n")}`
}
