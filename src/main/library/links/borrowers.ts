import pLimit from "p-limit"
import { ifUnreadable } from "../../files/if-missing"
import { exists, isBelow, realFolder } from "../../files/paths"
import type { Projects } from "../../projects/projects"
import { readTracked } from "../../projects/source/tracked-files"
import { type LinkedMedia, outsideLinks } from "./linked-media"

const READ_AT_ONCE = 8

/** The names of the projects that play files of another one, by a link or by their path. */
export async function borrowersOf(projects: Projects, linkedMedia: LinkedMedia, project: string): Promise<string[]> {
  const owner = projects.get(project)
  const homes = [owner.dir, await realFolder(owner.dir)]
  const others = projects.records.filter(({ id }) => id !== owner.id)
  const areBorrowers = await pLimit(READ_AT_ONCE).map(others, async ({ id, dir }) => {
    // Of a project that is away there is what the app noted as its media was linked.
    const links = (await exists(dir).catch(ifUnreadable(false))) ? await outsideLinks(dir) : await linkedMedia.of(id)
    if (links.some((path) => homes.some((home) => isBelow(home, path)))) return true
    const texts = [...(await readTracked(dir)).files.values()]
    return texts.some((text) => homes.some((home) => text.includes(`${home}/`)))
  })
  return others.filter((_, i) => areBorrowers[i]).map(({ name }) => name)
}
