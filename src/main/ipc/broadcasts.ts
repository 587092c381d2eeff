import { publicJob } from "../export/queue/job-views"
import type { Services } from "../services"
import type { AppEvents } from "./channels"

type Broadcast = <Name extends keyof AppEvents>(event: Name, ...values: AppEvents[Name]) => void

/** Tells every window what changed, whoever changed it. */
export function broadcastEvents(
  { workspaces, projects, versions, libraries, exporter }: Services,
  broadcast: Broadcast,
): void {
  const { queue } = exporter
  versions.on("changed", (id) => broadcast("project:versions-changed", id))
  projects.on("compiled", (id) => broadcast("project:changed", id))
  projects.on("assets", (id) => broadcast("project:assets-changed", id))
  projects.on("script", (id) => broadcast("project:script-changed", id))
  projects.on("skills", (id) => broadcast("project:skills-changed", id))
  projects.on("files", (id) => broadcast("project:files-changed", id))
  projects.on("list", () => broadcast("project:list-changed"))
  workspaces.on("changed", () => broadcast("workspace:changed"))
  libraries.watch(() => broadcast("project:asset-library-changed"))
  queue.onJob((job) => broadcast("jobs:update", publicJob(job)))
  queue.onJobsGone((ids) => broadcast("jobs:removed", ids))
}
