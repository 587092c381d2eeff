import type { Projects } from "../../projects/projects"
import type { Publishing } from "../publishing"

/** Carries on with publishes of earlier runs, and then learns what became of videos that waited for their time. */
export async function followPublishing({
  publishing,
  projects,
}: {
  publishing: Publishing
  projects: Projects
}): Promise<void> {
  await publishing.load()
  projects.on("watched", (id) => void publishing.refreshScheduled(id))
  for (const id of projects.ids()) await publishing.refreshScheduled(id)
}
