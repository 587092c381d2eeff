/*
 * Subscribes to the services' events and passes them on to the windows through the `broadcast` it
 * is given. Data flows one way, and the values go on largely as they came, except that export jobs
 * pass through `publicJob` and download progress through `seldom`. Nothing here unsubscribes, so
 * the listeners stay with the services.
 */
import { publicJob } from "../export/queue/job-views"
import { onFileTrouble } from "../files/app-state/trouble"
import type { Services } from "../services"
import type { AppEvents } from "./events"

/**
 * The event's name fixes the values that may follow it, so a wrong value for an event fails to
 * compile.
 */
type Broadcast = <Name extends keyof AppEvents>(event: Name, ...values: AppEvents[Name]) => void

/** Tells every window what changed, whoever changed it. */
export function broadcastEvents(services: Services, broadcast: Broadcast): void {
  const { workspaces, projects, versions, overwrites, libraries, models, scripts, chats, publishing, updates } =
    services
  const { research, skills, skillLibrary } = services
  const { queue } = services.exporter
  onFileTrouble((files) => broadcast("app:file-troubles", files))
  versions.on("changed", (id) => broadcast("project:versions-changed", id))
  overwrites.on("kept", (id, edits) => broadcast("project:edits-kept", id, edits))
  projects.on("compiled", (id) => broadcast("project:changed", id))
  projects.on("assets", (id) => broadcast("project:assets-changed", id))
  projects.on("script", (id) => broadcast("project:script-changed", id))
  projects.on("skills", (id) => broadcast("project:skills-changed", id))
  projects.on("files", (id) => broadcast("project:files-changed", id))
  projects.on("list", () => broadcast("project:list-changed"))
  workspaces.on("changed", () => broadcast("workspace:changed"))
  libraries.watch(() => broadcast("project:asset-library-changed"))
  // Each `seldom` keeps a time of its own, so these reports and those of "needed" don't hold each
  // other back.
  models.on(
    "install",
    seldom((progress) => broadcast("app:transcriber-progress", progress)),
  )
  models.on(
    "needed",
    seldom((download) => broadcast("app:model-progress", download)),
  )
  scripts.on("progress", (project, done, total) => broadcast("project:script-progress", project, done, total))
  chats.on("event", (chat, event, seq) => broadcast("chat:event", chat, event, seq))
  chats.on("harnesses", (list) => broadcast("chat:harnesses", list))
  research.on("changed", (workspace, runId) => broadcast("research:changed", { type: "changed", workspace, runId }))
  publishing.on("changed", (state) => broadcast("social:changed", state))
  publishing.on("job", (job) => broadcast("publish:update", job))
  publishing.on("gone", (jobs) => broadcast("publish:removed", jobs))
  publishing.on("draft", (project, scene) => broadcast("publish:draft-changed", project, scene))
  updates.on("changed", (state) => broadcast("updates:changed", state))
  skills.on("changed", () => broadcast("skills:changed"))
  skillLibrary.on("changed", (view) => broadcast("skill-library:changed", view))
  queue.onJob((job) => broadcast("jobs:update", publicJob(job)))
  queue.onJobsGone((ids) => broadcast("jobs:removed", ids))
}

const REPORT_EVERY_MS = 250

/** Downloads tell of each piece that arrives. People see a few reports a second, and always the last. */
function seldom<Progress extends { received: number; total: number }>(tell: (progress: Progress | null) => void) {
  // With this start the first report passes, however early it comes.
  let toldMs = Number.NEGATIVE_INFINITY
  return (progress: Progress | null) => {
    const now = performance.now()
    // Null and finished reports pass at once, as does a download whose total is 0. Of unfinished
    // ones at 0, 100, 240 and 260 ms, those at 0 and 260 are told; the others are dropped, not
    // sent later.
    if (progress && progress.received < progress.total && now - toldMs < REPORT_EVERY_MS) return
    // Set only when something is told: if dropped reports moved it too, a quick stream of them
    // would stay silent until its end.
    toldMs = now
    tell(progress)
  }
}
