import { round } from "../../../shared/numbers"
import type { Span } from "../../model-process/words/transcribe"
import type { TimedTranscript } from "../transcriber"

const MOST_SHOWN = 8

/** What an agent should look at before it cuts by these words. */
export function transcriptWarnings({ unheard = [], sounds = [], longWords = [] }: TimedTranscript): string[] {
  const at = ({ start, end }: Span) => `${round(start, 2)}-${round(end, 2)} s`
  const warnings = [
    ...unheard.map(
      (span) =>
        `Speech was detected at ${at(span)} but no words came out of it, even on a second reading. Check it with media_waveform before cutting there: it may be a laugh or cough, or a voice too quiet or unclear to read.`,
    ),
    ...sounds.map(
      (span) =>
        `${at(span)} has sound but no detected speech, and no words were read from it. Check it with media_listen: it may be music or noise, or a voice under them.`,
    ),
    ...longWords.map(
      (word) =>
        `"${word.text}" spans ${at(word)}, too long for one word, so speech beside it was probably not recognized. Do not cut on its times; check that span with media_waveform.`,
    ),
  ]
  const more = warnings.length - MOST_SHOWN
  if (more <= 0) return warnings
  return [...warnings.slice(0, MOST_SHOWN), `${more} more like these are in the file's unheard, sounds and longWords.`]
}
