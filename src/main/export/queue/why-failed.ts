// Why an export failed, told apart while the failure itself is at hand: its sentence alone is for reading.

import { dirname } from "node:path"
import { type ExportFailure, placeSentence } from "../../../shared/export/job"
import { Failure, failureData } from "../../../shared/failure"
import { inPlainWords } from "../../../shared/text/plain-words"
import { diskRefusal } from "../../files/writing/disk-errors"
import { partialPath } from "../target"

/** ffmpeg could not write a file. */
export class EncoderFailed extends Failure {
  constructor(readonly reason: string) {
    super("failed", `ffmpeg: ${reason}`)
  }
}

const MAY_NOT_WRITE = [": Operation not permitted", ": Permission denied"]

export function whyFailed(error: Error, target: string): { error: string; failure?: ExportFailure } {
  const { message } = error
  const refusal = diskRefusal(message, target)
  if (refusal) return { error: refusal, failure: { why: "disk" } }
  const failure = reasonOf(error, target)
  return { error: placeSentence(failure) ?? inPlainWords(message), failure }
}

function reasonOf(error: Error, target: string): ExportFailure | undefined {
  const { doesNotCompile, isBadRange } = failureData(error)
  if (doesNotCompile) return { why: "source" }
  if (isBadRange) return { why: "range" }
  if (error instanceof EncoderFailed) {
    const { reason } = error
    // It may not use a device either, which is another matter.
    const isForbidden = MAY_NOT_WRITE.some((words) => reason.includes(partialPath(target) + words))
    return isForbidden ? { why: "forbidden", path: dirname(target) } : { why: "encoder", reason }
  }
  const { code, path } = error as NodeJS.ErrnoException
  if (code === "not-found") return { why: "no-scene" }
  if (!path) return undefined
  if (code === "ENOENT") return { why: "no-folder", path }
  return code === "EPERM" || code === "EACCES" ? { why: "forbidden", path } : undefined
}
