import type { App } from "../app"
import { publicJob } from "../export/queue/job-views"

/** Tells every window what changed, whoever changed it. */
export function broadcastEvents(app: App): void {
  const { projects, versions, libraries } = app
  const { queue } = app.exporter
  versions.on("changed", (id) => app.broadcast("project:versions-changed", id))
  projects.on("compiled", (id) => app.broadcast("project:changed", id))
  projects.on("assets", (id) => app.broadcast("project:assets-changed", id))
  projects.on("script", (id) => app.broadcast("project:script-changed", id))
  projects.on("skills", (id) => app.broadcast("project:skills-changed", id))
  projects.on("files", (id) => app.broadcast("project:files-changed", id))
  projects.on("list", () => app.broadcast("project:list-changed"))
  projects.on("workspaces", () => app.broadcast("workspace:changed"))
  libraries.watch(() => app.broadcast("project:asset-library-changed"))
  queue.onJob((job) => app.broadcast("jobs:update", publicJob(job)))
  queue.onJobsGone((ids) => app.broadcast("jobs:removed", ids))
}
