import { z } from "zod"
import { Failure } from "../../../shared/failure"
import { projectIdField } from "../../calls/fields"
import { tool } from "../../calls/tool"
import { requireProject } from "../../projects/known-project"
import { cancelExport, type ExportHost } from "../export-scene"
import { toolJob } from "../queue/job-views"

export const exportJobs = ({ projects, exporter }: ExportHost) =>
  tool({
    name: "export_jobs",
    title: "List exports",
    description:
      "Lists a project's exports, the newest first, also the user's own: progress in percent, file, and why one failed. Use it when the call of an export was cut off.",
    example: { projectId: "teaser" },
    input: { projectId: projectIdField },
    readOnly: true,
    async run({ projectId }) {
      const { id } = requireProject(projects, projectId)
      const { queue } = exporter
      await queue.historyReady()
      const jobs = queue.exportJobs().filter((job) => job.projectId === id)
      return { jobs: jobs.sort((a, b) => b.startedAt - a.startedAt).map(toolJob) }
    },
  })

export const exportCancel = (host: ExportHost) =>
  tool({
    name: "export_cancel",
    title: "Stop an export",
    description:
      "Stops a running export; nothing of its file stays. Stop only your own, or those that the user wants stopped.",
    example: { projectId: "teaser", jobId: "job-1" },
    input: {
      projectId: projectIdField,
      jobId: z.string().min(1).describe("The export's jobId, from export_jobs."),
    },
    async run({ projectId, jobId }) {
      const { id } = requireProject(host.projects, projectId)
      const { queue } = host.exporter
      await queue.historyReady()
      if (queue.jobs.get(jobId)?.projectId !== id) {
        throw new Failure("not-found", `Project ${id} has no export job ${jobId}. Use export_jobs to see its jobs.`)
      }
      return { canceled: cancelExport(host, jobId) }
    },
  })
