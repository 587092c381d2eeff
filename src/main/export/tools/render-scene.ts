import type { JobView } from "../../../shared/export/job"
import { type OfflineMedia, offlineSentence } from "../../../shared/export/offline"
import { Failure, invalidInput } from "../../../shared/failure"
import { within } from "../../../shared/within"
import type { ToolContext } from "../../calls/tool"
import { cancelExport, type ExportHost, startExport } from "../export-scene"
import { type ExportRequest, type Job, refusedOffline } from "../queue/job"
import { finishJob, toolJob } from "../queue/job-views"

/** Renders a scene to its file. An export ends with the call that asked for it, unless that was answered before. */
export async function renderScene(
  host: ExportHost,
  request: ExportRequest,
  { signal, progress, answerWithinMs }: Pick<ToolContext, "signal" | "progress" | "answerWithinMs">,
) {
  signal.throwIfAborted()
  const { queue } = host.exporter
  const writing = queue.exportWriting(request.path)
  if (writing) {
    throw new Failure(
      "busy",
      `Export job ${writing.id} is already writing ${request.path}. Wait for it, stop it with export_cancel, or call again without overwrite to write beside it.`,
    )
  }
  const job = startExport(host, request)
  const cancel = () => cancelExport(host, job.id)
  signal.addEventListener("abort", cancel)
  const stopTelling = queue.onJob((changed) => {
    if (changed === job) progress(job.progress, stageOf(job))
  })
  try {
    const finished = await within(answerWithinMs ?? Number.POSITIVE_INFINITY, finishJob(job))
    if (!finished) return { ...toolJob(job), next: GOES_ON }
    return { ...finished, jobId: job.id, config: job.config }
  } catch (error) {
    const refusal = refusalOf(job, (error as Error).message)
    if (!refusal) throw error
    // It never began: the list of exports is no place for it.
    queue.forgetJobs([job.id])
    throw refusal
  } finally {
    stopTelling()
    signal.removeEventListener("abort", cancel)
  }
}

const GOES_ON =
  "The export goes on: export_jobs tells how far it is, and where the file lies once it is done. Don't start it again."

/** What the agent has to ask for in another way. */
function refusalOf(job: Job, message: string): Failure | undefined {
  const { why } = job.failure ?? {}
  if (why === "range") return invalidInput(message)
  if (why === "no-scene") return new Failure("not-found", message, { advice: "Call context for the scenes' ids." })
  if (why === "forbidden" || why === "no-folder") {
    return new Failure("failed", message, { advice: "Pass another path, or leave path out." })
  }
  if (!refusedOffline(job)) return undefined
  const offline = job.offline!
  return new Failure(
    "failed",
    `${message} Nothing was written. Tell the user: ${offlineSentence(offline)} (${offline.map(fileAndReason).join("; ")}). Call export again with allowOffline: true only if they want the file anyway.`,
  )
}

const fileAndReason = ({ src, name, reason }: OfflineMedia) => `${src || name}: ${reason.replace(/[.\s]+$/, "")}`

const STAGES: Record<JobView["state"], string> = {
  queued: "waiting for other exports",
  rendering: "rendering",
  encoding: "finishing the file",
  done: "done",
  failed: "failed",
  canceled: "canceled",
}

function stageOf({ state, stage, framesDone, frames }: Job): string {
  if (stage) return "measuring loudness"
  return state === "rendering" && frames > 0 ? `frame ${framesDone} of ${frames}` : STAGES[state]
}
