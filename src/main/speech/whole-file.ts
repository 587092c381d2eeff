import { Failure } from "../../shared/failure"
import { probe } from "../media/probe"
import type { TimedTranscript, TranscribeOptions, Transcriber } from "./transcriber"

/** A little less than fits at once. */
const LONGEST_S = 50 * 60
/** A line that begins so shortly before the end of a part may be cut off there. */
const LONGEST_LINE_S = 2 * 60
/** The sound before a sentence belongs to it, as far as nobody speaks there. */
const LEAD_S = 0.3

/**
 * The words of a recording of any length; nothing where nobody speaks. Long ones are read in parts, each of which begins
 * with a whole sentence.
 */
export async function transcribeWhole(
  transcriber: Pick<Transcriber, "transcribe">,
  path: string,
  options: Omit<TranscribeOptions, "start" | "end">,
): Promise<TimedTranscript | undefined> {
  const { duration = 0 } = await probe(path, options.signal)
  if (duration <= LONGEST_S) return transcriber.transcribe(path, options).catch(ifSilent)
  let whole: TimedTranscript | undefined
  for (let start = 0; start < duration; ) {
    const end = Math.min(duration, start + LONGEST_S)
    const part = await transcriber.transcribe(path, { ...options, start, end }).catch(ifSilent)
    const last = end < duration ? part?.segments.at(-1)?.words[0]?.start : undefined
    const isCut = last !== undefined && last > end - LONGEST_LINE_S
    const segments = part?.segments.slice(0, isCut ? -1 : undefined) ?? []
    if (part) whole = { ...part, ...whole, segments: [...(whole?.segments ?? []), ...segments] }
    const before = segments.at(-1)?.words.at(-1)?.end ?? start
    start = isCut ? Math.max(before, last - LEAD_S) : end
  }
  return whole
}

function ifSilent(error: unknown): undefined {
  if (!(error instanceof Failure) || error.code !== "not-found") throw error
}
