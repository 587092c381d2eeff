import { copyFile, readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { Failure } from "../../shared/failure"
import { exists, makeFolder } from "../files/paths"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/writing/write-file"
import type { Projects } from "../projects/projects"
import type { ProjectRecord } from "../registry/registry"
import { renderSound } from "../sound/effects/bank"
import { writeWav } from "../sound/effects/wav"
import { EXAMPLES, exampleHome } from "./examples"

/**
 * Copies an example into a new project; the shipped one stays as it is. Its source is written last, so that the project
 * opens on a folder whose media is there already.
 */
export async function openExample(
  projects: Pick<Projects, "newProjectDir" | "open">,
  docsDir: string,
  slug: string,
): Promise<ProjectRecord> {
  const example = EXAMPLES.find((example) => example.slug === slug)
  if (!example) throw new Failure("not-found", `"${slug}" is not one of the examples.`)
  const home = exampleHome(docsDir, example)
  const source = await readFile(join(docsDir, "examples", `${slug}.tsx`), "utf8")
  return openCopy(projects, example.title, async (folder) => {
    await makeFolder(join(folder, "assets"))
    for (const file of example.assets ?? []) await copyFile(join(home, "assets", file), join(folder, "assets", file))
    for (const id of soundsIn(source)) {
      await writeWav(join(folder, "assets/sfx", `${id.replace("/", "-")}.wav`), renderSound(id).audio)
    }
    await writeFileAtomic(join(folder, "index.tsx"), source)
  })
}

/** Opens a new project once `fill` has put an example into its folder. */
export async function openCopy(
  projects: Pick<Projects, "newProjectDir" | "open">,
  title: string,
  fill: (folder: string) => Promise<void>,
): Promise<ProjectRecord> {
  const parent = projects.newProjectDir()
  const folder = await serial(`create#${parent}`, async () => {
    const free = await freeCopy(parent, title)
    await makeFolder(free)
    return free
  })
  try {
    await fill(folder)
    return await projects.open(folder)
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    throw error
  }
}

/** The first of "Title (example)", "Title (example 2)" and so on that is free in a folder. */
async function freeCopy(parent: string, title: string): Promise<string> {
  for (let count = 1; ; count++) {
    const path = join(parent, `${title} (example${count > 1 ? ` ${count}` : ""})`)
    if (!(await exists(path))) return path
  }
}

/** The built-in sounds that a source plays, by the names of their files. */
export function soundsIn(source: string): string[] {
  const named = source.matchAll(/(["'`])sfx\/([a-z0-9_]+)-([a-z0-9_]+)\.wav\1/g)
  return [...new Set(Array.from(named, ([, , category, member]) => `${category}/${member}`))].sort()
}
