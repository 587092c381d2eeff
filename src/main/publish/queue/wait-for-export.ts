import { Failure } from "../../../shared/failure"
import type { Exporter } from "../../export/exporter"
import { bare } from "../youtube/errors"

/** A film on disk: the stamp tells it from another one that is saved over it. */
export interface FilmFile {
  file: string
  stamp?: string
}

/** Gives the file of an export once it is whole, or says why there is none. */
export async function waitForExport({ queue }: Pick<Exporter, "queue">, id: string): Promise<FilmFile> {
  await queue.historyReady()
  const job = queue.jobs.get(id)
  if (!job) {
    throw new Failure(
      "not-found",
      "The export this publish waited for is no longer in the queue, so nothing was uploaded. Export again, then publish.",
    )
  }
  await job.finished.catch(() => {
    if (job.state === "canceled") {
      throw new Failure("canceled", "The export was cancelled, so nothing was uploaded.")
    }
    if (job.failure?.why === "interrupted") {
      const why = "Pelmor was closed meanwhile. Retry to export it again."
      throw new Failure("failed", `The export did not finish, so nothing was uploaded: ${why}`)
    }
    const why = job.error ? `: ${bare(new Error(job.error))}` : ""
    throw new Failure("failed", `The export did not finish, so nothing was uploaded${why}.`)
  })
  return { file: job.path, stamp: job.written }
}
