// Why an export failed, told apart while the failure itself is at hand: its sentence alone is for reading.

import { dirname } from "node:path"
import type { ExportFailure } from "../../../shared/export/job"
import { Failure, failureData } from "../../../shared/failure"
import { inPlainWords } from "../../../shared/plain-words"
import { diskRefusal } from "../../files/disk-errors"

/** ffmpeg could not write a file. */
export class EncoderFailed extends Failure {
  constructor(readonly reason: string) {
    super("failed", `ffmpeg: ${reason}`)
  }
}

/** In ffmpeg's words: it names the hidden file that grows beside the target. */
const MAY_NOT_WRITE = /(?:^|\s)((?:[a-z]:)?[/\\][^:]*): (?:Operation not permitted|Permission denied)/i

export function whyFailed(error: Error, target: string): { error: string; failure?: ExportFailure } {
  const { message } = error
  const refusal = diskRefusal(message, target)
  if (refusal) return { error: refusal, failure: { why: "disk" } }
  return { error: inPlainWords(message), failure: reasonOf(error) }
}

function reasonOf(error: Error): ExportFailure | undefined {
  const { doesNotCompile, isBadRange } = failureData(error)
  if (doesNotCompile) return { why: "source" }
  if (isBadRange) return { why: "range" }
  if (error instanceof EncoderFailed) {
    const path = MAY_NOT_WRITE.exec(error.reason)?.[1]
    return path ? { why: "forbidden", path: dirname(path) } : { why: "encoder", reason: error.reason }
  }
  const { code, path } = error as NodeJS.ErrnoException
  if (code === "not-found") return { why: "no-scene" }
  if (!path) return undefined
  if (code === "ENOENT") return { why: "no-folder", path }
  return code === "EPERM" || code === "EACCES" ? { why: "forbidden", path } : undefined
}
