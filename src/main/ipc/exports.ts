/*
 * Builds the handlers for exporting a scene, for export presets and for the job queue; what
 * starting, retrying and listing answer with goes through publicJob first.
 */
import type { ExportConfig } from "../../shared/export/settings"
import type { App } from "../app"
import { exportCapabilities } from "../export/codec/capabilities"
import { cancelExport, exportCheck, exportClash, exportScene, retryExport } from "../export/export-scene"
import { publicJob } from "../export/queue/job-views"

/** Exports: what can be written here, what a person keeps for it, and the jobs. */
export function exportHandlers(app: App) {
  const { exportPresets, exporter } = app
  return {
    "project:export": async (
      project: string,
      scene: string,
      path?: string | null,
      replace?: boolean,
      allowOffline?: boolean,
    ) => {
      // Only a literal true turns an option on. An argument that is left out, null or a string
      // such as "yes" counts as false, so a call never replaces anything unless it says so.
      const options = { replace: replace === true, allowOffline: allowOffline === true }
      return publicJob(await exportScene(app, project, scene, path, options))
    },
    "project:export-check": (project: string, scene: string) => exportCheck(app, project, scene),
    "project:export-clash": (project: string, scene: string, path?: string | null) =>
      exportClash(app, project, scene, path),

    "export:capabilities": exportCapabilities,
    "export:presets": () => exportPresets.list(),
    "export:preset-save": (name = "", settings: ExportConfig = {}) => exportPresets.save(String(name), settings),
    "export:preset-delete": (id: string) => exportPresets.remove(String(id)),

    "jobs:list": async () => {
      // The list is read only once the queue's history is ready, so a call early after the start
      // waits instead of answering too soon.
      await exporter.queue.historyReady()
      return exporter.queue.exportJobs().map(publicJob)
    },
    "jobs:retry": async (job: string) => publicJob(await retryExport(app, job)),
    "jobs:cancel": (job: string) => cancelExport(app, job),
    "jobs:dismiss": (job: string) => exporter.queue.forgetJobs([job]).length > 0,
  }
}
