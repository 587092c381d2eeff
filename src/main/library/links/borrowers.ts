import { exists, isBelow, realFolder } from "../../files/paths"
import type { Projects } from "../../projects/projects"
import { readTracked } from "../../projects/source/tracked-files"
import { type LinkedMedia, outsideLinks } from "./linked-media"

/** The names of the projects that play files of another one, by a link or by their path. */
export async function borrowersOf(projects: Projects, linkedMedia: LinkedMedia, project: string): Promise<string[]> {
  const owner = projects.get(project)
  const home = await realFolder(owner.dir)
  const names: string[] = []
  for (const { id, name, dir } of projects.records) {
    if (id === owner.id) continue
    // Of a project that is away there is what the app noted as its media was linked.
    const links = (await exists(dir)) ? await outsideLinks(dir) : await linkedMedia.of(id)
    const isNamed = async () => {
      const texts = [...(await readTracked(dir)).files.values()]
      return [owner.dir, home].some((folder) => texts.some((text) => text.includes(`${folder}/`)))
    }
    if (links.some((path) => isBelow(home, path) || isBelow(owner.dir, path)) || (await isNamed())) names.push(name)
  }
  return names
}
