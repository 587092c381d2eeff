import { constants } from "node:fs"
import { cp, lstat } from "node:fs/promises"
import { basename, join } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { openCopy } from "../examples/open-example"
import { ifUnreadable } from "../files/if-missing"
import { readOwn } from "../files/project/own-files"
import { readPackageJson } from "../files/project/package-json"
import { log } from "../log/log"
import type { Projects } from "../projects/projects"
import { SKILL_NAME } from "../projects/settings"
import type { Skills } from "./skills"

/** They show what it is before somebody opens it. */
const PREVIEW = ["preview.mp4", "preview.jpg"]

/** Opens a copy of a skill's example as a new project; the skill's own stays as it was published. */
export async function openSkillExample(
  { skills, projects }: { skills: Pick<Skills, "read">; projects: Pick<Projects, "newProjectDir" | "open" | "watch"> },
  name: string,
  slug: string,
  projectDir?: string,
) {
  if (!SKILL_NAME.test(slug)) throw invalidInput(`"${slug}" is not an example name.`)
  const { dir } = await skills.read(name, { projectDir })
  const example = join(dir, "examples", slug)
  if ((await readOwn(dir, join("examples", slug, "index.tsx"))) === null) {
    throw new Failure("not-found", `${name} has no example ${slug}.`)
  }
  const record = await openCopy(projects, await titleOf(example, slug), (folder) =>
    cp(example, folder, {
      recursive: true,
      mode: constants.COPYFILE_FICLONE,
      // Another project may have brought the skill, with links to anything on this machine.
      filter: async (path) => !PREVIEW.includes(basename(path)) && !(await lstat(path)).isSymbolicLink(),
    }),
  )
  projects.watch(record.id)
  log("info", `[skills] opened a copy of ${name}/examples/${slug}`)
  return record
}

async function titleOf(example: string, slug: string): Promise<string> {
  const { displayName } = await readPackageJson(example).catch(ifUnreadable({ displayName: undefined }))
  const title = typeof displayName === "string" ? displayName.trim() : ""
  if (title && !/[\\/:*?"<>|]/.test(title)) return title
  return slug.replace(/(^|-)([a-z0-9])/g, (_all, gap: string, letter: string) => (gap && " ") + letter.toUpperCase())
}
