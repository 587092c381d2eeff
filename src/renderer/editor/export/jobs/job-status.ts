// How an export reads: one line on where it is, and every failure as a sentence that says what to do.

import { CUT_OFF, type ExportedAudio, isEnded, type JobView, placeSentence } from "../../../../shared/export/job"
import { lackOf, offlineSentence } from "../../../../shared/export/offline"
import { failureData } from "../../../../shared/failure"
import { clamp } from "../../../../shared/numbers"
import { errText } from "../../ui/toast"
import { clock } from "../clock"

export const isRunning = (job: Pick<JobView, "state">) => !isEnded(job)

/**
 * A peak of exactly 0 doesn't clip yet, and one that wasn't measured counts as 0.
 */
const clips = (audio: ExportedAudio | undefined) => (audio?.truePeak ?? 0) > 0

/** The sound of the written file is worth a listen. */
export const soundWarning = ({ audio }: Pick<JobView, "audio">) => clips(audio) || (audio?.notes?.length ?? 0) > 0

/** `now` is in milliseconds of the wall clock. */
export function jobStatus(job: JobView, now: number): string {
  const { state, progress, stage, audio } = job
  switch (state) {
    case "queued":
      return "Waiting to start"
    case "done":
      return doneStatus(job, audio)
    case "canceled":
      return "Canceled. Nothing was written."
    case "failed":
      return failureSentence(job)
    case "encoding":
      return `Finishing the file · ${percent(progress)}`
    case "rendering":
      // A stage has a progress of its own, which is shown instead of the job's while there is one.
      return stage ? `Measuring the loudness · ${percent(stage.progress)}` : renderingStatus(job, now)
  }
}

function doneStatus({ offline }: JobView, audio: ExportedAudio | undefined): string {
  // The first that holds is told: what was offline hides the clipping, and clipping hides the
  // notes and the levels.
  if (offline?.length) return `Done, ${lackOf(offline)}: ${offlineSentence(offline)}.`
  if (audio && clips(audio)) {
    return `Done, but the sound clips: it peaks at ${signed(audio.truePeak!)} dBTP. Lower the loudest clips, or export with a loudness target.`
  }
  // `plainNotes` goes before `notes` even when it is empty, since `??` passes over just null and
  // undefined.
  const notes = (audio?.plainNotes ?? audio?.notes ?? []).map(ended).join(" ")
  return `Done${levels(audio)}${notes && `. Check the sound: ${notes}`}`
}

function levels(audio: ExportedAudio | undefined): string {
  // `== null` catches null and undefined alike, while a level of 0 still counts.
  if (audio?.lufs == null || audio.truePeak == null) return ""
  const { lufs, truePeak, target } = audio
  // More than 1 off in either direction: with a target of -14, a result of -15.2 adds "(aimed at
  // -14)", and -14.8 doesn't.
  const isMissed = target != null && Math.abs(lufs - target) > 1
  return ` · ${lufs} LUFS${isMissed ? ` (aimed at ${target})` : ""} · ${signed(truePeak)} dBTP`
}

/** Any earlier, an estimate swings too far to be shown. */
const ESTIMATE_FROM = 0.03

function renderingStatus({ progress, startedAt }: JobView, now: number): string {
  const elapsed = (now - Date.parse(startedAt)) / 1000
  const text = `Rendering · ${percent(progress)}`
  // This also keeps a progress of 0 out of the division below, and a start that lies ahead of
  // `now` out of the estimate.
  if (progress < ESTIMATE_FROM || elapsed <= 0) return text
  // Carries the pace so far on to the rest: 60 seconds for a share of 0.25 leave 60 × 0.75 / 0.25
  // = 180.
  return `${text} · about ${clock((elapsed * (1 - progress)) / progress)} left`
}

export function failureSentence({ error = "", failure }: Pick<JobView, "error" | "failure">): string {
  switch (failure?.why) {
    case "interrupted":
      return `${CUT_OFF}.`
    // What a disk refuses is told whole, with what to do about it.
    case "disk":
      return error
    case "source":
      return "The project does not compile, so nothing was rendered. Fix the source, then export again."
    case "forbidden":
    case "no-folder":
      // The `!` holds as long as `placeSentence` has a sentence for both of these reasons.
      return placeSentence(failure)!
    case "encoder":
      return `ffmpeg could not write the file: ${ended(failure.reason)} Check the settings and the folder, then try again.`
    default:
      // An error of nothing but spaces counts as no reason.
      return error.trim()
        ? `The export failed: ${ended(error)}`
        : "The export failed without a reason. Try again, and check the app log if it fails again."
  }
}

/** Why an export didn't start at all. */
export function startFailure(failure: unknown): string {
  return failureData(failure).doesNotCompile
    ? "The project does not compile, so the export did not start. Fix the source, then export again."
    : `The export did not start: ${ended(errText(failure))}`
}

/**
 * Rounded down, so 0.999 reads 99% and 100% waits for the end.
 */
const percent = (share: number) => `${Math.floor(clamp(share, 0, 1) * 100)}%`
const signed = (value: number) => (value > 0 ? `+${value}` : String(value))

/**
 * Puts a text on one line and closes it with a full stop unless it ends in one of . ! ? already,
 * so another sentence can follow. An empty text would become a lone full stop.
 */
function ended(sentence: string): string {
  const text = sentence.replace(/\s+/g, " ").trim()
  return /[.!?]$/.test(text) ? text : `${text}.`
}
