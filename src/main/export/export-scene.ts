import { basename } from "node:path"
import { isEnded } from "../../shared/export/job"
import type { OfflineMedia } from "../../shared/export/offline"
import { type ExportOrder, workerExportArgs } from "../../shared/export/plan"
import type { ExportConfig } from "../../shared/export/settings"
import { Failure } from "../../shared/failure"
import { exists, rebase } from "../files/paths"
import { readPackageJson } from "../files/project/package-json"
import { freePath } from "../files/writing/free-name"
import type { Projects } from "../projects/projects"
import type { Worker } from "../windows/worker"
import { exportSettings } from "./export-settings"
import { type Exporter, findEncoders } from "./exporter"
import type { ExportRequest, Job } from "./queue/job"
import { exportTarget, normalizeConfig } from "./target"

// An export from the wish to the job: the settings that the scene keeps, the file that it becomes, and the hidden worker
// that draws it. From there on the exporter has it.

/** What exports need of the app. */
export interface ExportHost {
  projects: Pick<Projects, "get" | "ids" | "ensureCompiles">
  worker: Worker
  exporter: Exporter
}

interface ExportOptions {
  /** Writes over a file at the path. */
  replace?: boolean
  /** Takes a free name beside a file that is there. */
  isBeside?: boolean
  /** The file is wanted even with media offline. */
  allowOffline?: boolean
}

/** Starts an export of a scene with the settings that it keeps. */
export async function exportScene(
  host: ExportHost,
  projectId: string,
  sceneId: string,
  given?: string | null,
  { replace, isBeside, allowOffline }: ExportOptions = {},
): Promise<Job> {
  await host.projects.ensureCompiles(projectId)
  const { id } = host.projects.get(projectId)
  const { path: wanted, config } = await keptExport(host, projectId, sceneId, given)
  if (!replace && !isBeside && (await exists(wanted))) {
    throw new Failure("conflict", `${basename(wanted)} already exists. Replace it, or choose another name.`)
  }
  // From here to the job's start nothing waits, so no other export can take the name.
  const path = isBeside ? freePath(wanted, host.exporter.queue.pathTaken) : wanted
  return startExport(host, { projectId: id, sceneId, path, config, allowOffline })
}

/** Starts an ended export anew, as it was asked for the first time; now perhaps without what it lacked. */
export async function retryExport(host: ExportHost, jobId: string, allowOffline = false): Promise<Job> {
  const { queue } = host.exporter
  await queue.historyReady()
  const job = queue.jobs.get(jobId)
  if (job) await host.projects.ensureCompiles(job.projectId)
  // In one step, so that a second retry meanwhile finds the file taken.
  const plan = host.exporter.retryPlan(jobId)
  return startExport(host, { ...plan, allowOffline: plan.allowOffline || allowOffline })
}

/** Whether there was something to stop. */
export function cancelExport({ exporter, worker }: ExportHost, jobId: string): boolean {
  const isStopped = exporter.cancelJob(jobId)
  if (isStopped) worker.ask("export:cancel", { jobId }).catch(() => {})
  return isStopped
}

/** The media that an export of the scene would miss. */
export async function exportCheck(
  host: ExportHost,
  projectId: string,
  sceneId: string,
): Promise<{ offline: OfflineMedia[] }> {
  await host.projects.ensureCompiles(projectId)
  // Whoever asks is about to export.
  void keptExport(host, projectId, sceneId)
    .then(findEncoders)
    .catch(() => {})
  return host.worker.ask("export:check", { projectId: host.projects.get(projectId).id, id: sceneId })
}

/** What stands in the way of the file that an export would write, and the name beside it that is free. */
export async function exportClash(host: ExportHost, projectId: string, sceneId: string, given?: string | null) {
  const { queue } = host.exporter
  const { path } = await keptExport(host, projectId, sceneId, given)
  return {
    path,
    exists: await exists(path),
    writing: queue.exportWriting(path) !== undefined,
    free: freePath(path, queue.pathTaken),
  }
}

/** Drops the exports of projects that are no more, and follows those that moved with the projects folder. */
export async function pruneExports(
  { projects, exporter: { queue } }: ExportHost,
  movedRoot: { from: string; to: string } | null,
): Promise<void> {
  await queue.historyReady()
  const ids = new Set(projects.ids())
  queue.forgetProjects((id) => ids.has(id))
  if (movedRoot) queue.rebaseJobPaths((path) => rebase(path, movedRoot.from, movedRoot.to))
}

/** Ends what is being exported of a project that was removed, and drops all of its exports. */
export async function forgetExportsOf(host: ExportHost, projectId: string): Promise<void> {
  const { queue } = host.exporter
  await queue.historyReady()
  for (const job of queue.jobs.values()) {
    if (job.projectId === projectId && !isEnded(job)) cancelExport(host, job.id)
  }
  queue.forgetProjects((id) => id !== projectId)
}

/** Starts in one step, or fails because the file is being written already. */
export function startExport({ exporter, worker }: ExportHost, request: ExportRequest): Job {
  const { projectId, sceneId, path, config, range } = request
  const writing = exporter.queue.exportWriting(path)
  if (writing) {
    const sentence = `An export to ${basename(path)} is already running. Wait for it or cancel it, or choose another file.`
    throw new Failure("busy", sentence, { job: writing.id })
  }
  const args = workerExportArgs(normalizeConfig(config, path))
  const job = exporter.createJob(request)
  const order: ExportOrder = { projectId, id: sceneId, jobId: job.id, ...args, range }
  // One that ends while it waits for its turn is never drawn.
  worker.ask("export", order, job.stop.signal).catch((error: Error) => exporter.failJob(job, error))
  return job
}

/** The file that a scene becomes, with the settings that it keeps. */
async function keptExport(
  { projects }: ExportHost,
  projectId: string,
  sceneId: string,
  given?: string | null,
): Promise<{ path: string; config: ExportConfig }> {
  const { dir } = projects.get(projectId)
  const pkg = await readPackageJson(dir)
  const config = normalizeConfig(exportSettings(pkg, sceneId), given || undefined)
  return { path: await exportTarget(dir, sceneId, config.format, given), config }
}
