/*
 * Maps channel names to the calls that check, start, retry and cancel exports, keep presets and
 * list jobs. The handlers are thin: they tidy loosely typed arguments and pass them on with the
 * one shared host. Exports that are started, retried or listed go through publicJob before they
 * are returned.
 */
import type { ExportConfig } from "../../../shared/export/settings"
import { exportCapabilities } from "../codec/capabilities"
import { cancelExport, type ExportHost, exportCheck, exportClash, exportScene, retryExport } from "../export-scene"
import { publicJob } from "../queue/job-views"
import type { UserPresets } from "../user-presets"

/** Exports: what can be written here, what a person keeps for it, and the jobs. */
export function exportHandlers(host: ExportHost & { exportPresets: UserPresets }) {
  const { exportPresets, exporter } = host
  return {
    "project:export": async (
      project: string,
      scene: string,
      path?: string | null,
      replace?: boolean,
      allowOffline?: boolean,
    ) => {
      // Only a literal true turns an option on, so a missing value, or a merely truthy one such as
      // 1, leaves it off.
      const options = { replace: replace === true, allowOffline: allowOffline === true }
      return publicJob(await exportScene(host, project, scene, path, options))
    },
    "project:export-check": (project: string, scene: string) => exportCheck(host, project, scene),
    "project:export-clash": (project: string, scene: string, path?: string | null) =>
      exportClash(host, project, scene, path),

    "export:capabilities": exportCapabilities,
    "export:presets": () => exportPresets.list(),
    "export:preset-save": (name = "", settings: ExportConfig = {}) => exportPresets.save(String(name), settings),
    "export:preset-delete": (id: string) => exportPresets.remove(String(id)),

    "jobs:list": async () => {
      // The list below is taken synchronously, so the queue's history has to be ready first or its
      // jobs could be absent.
      await exporter.queue.historyReady()
      return exporter.queue.exportJobs().map(publicJob)
    },
    "jobs:retry": async (job: string, allowOffline?: boolean) =>
      publicJob(await retryExport(host, job, allowOffline === true)),
    "jobs:cancel": (job: string) => cancelExport(host, job),
    "jobs:dismiss": (job: string) => exporter.queue.forgetJobs([job]).length > 0,
  }
}
