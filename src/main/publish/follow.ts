import type { Projects } from "../projects/projects"
import type { Social } from "./social"

/** Carries on with publishes of earlier runs, and then learns what became of videos that waited for their time. */
export async function followPublishing({ social, projects }: { social: Social; projects: Projects }): Promise<void> {
  await social.load()
  projects.on("watched", (id) => void social.refreshScheduled(id))
  for (const id of projects.ids()) await social.refreshScheduled(id)
}
