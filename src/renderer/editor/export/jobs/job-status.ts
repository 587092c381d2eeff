// How an export reads: one line on where it is, and every failure as a sentence that says what to do.

import { CUT_OFF, type ExportedAudio, INTERRUPTED, isEnded, type JobView } from "../../../../shared/export/job"
import { offlineSentence } from "../../../../shared/export/offline"
import { clamp } from "../../../../shared/numbers"
import { clock } from "../clock"
import { folderOf } from "../file-path"

export const isRunning = (job: Pick<JobView, "state">) => !isEnded(job)

const clips = (audio: ExportedAudio | undefined) => (audio?.truePeak ?? 0) > 0

/** The sound of the written file is worth a listen. */
export const soundWarning = ({ audio }: Pick<JobView, "audio">) => clips(audio) || (audio?.notes?.length ?? 0) > 0

/** `now` is in milliseconds of the wall clock. */
export function jobStatus(job: JobView, now: number): string {
  const { state, progress, stage, audio, error } = job
  switch (state) {
    case "queued":
      return "Waiting to start"
    case "done":
      return doneStatus(job, audio)
    case "canceled":
      return "Canceled. Nothing was written."
    case "failed":
      return failureSentence(error)
    case "encoding":
      return `Finishing the file · ${percent(progress)}`
    case "rendering":
      return stage ? `Measuring the loudness · ${percent(stage.progress)}` : renderingStatus(job, now)
  }
}

function doneStatus({ offline }: JobView, audio: ExportedAudio | undefined): string {
  if (offline?.length) return `Done, with a Media Offline slate: ${offlineSentence(offline)}.`
  if (audio && clips(audio)) {
    return `Done, but the sound clips: it peaks at ${signed(audio.truePeak!)} dBTP. Lower the loudest clips, or export with a loudness target.`
  }
  const notes = (audio?.notes ?? []).map((note) => ended(withoutTools(note))).join(" ")
  return `Done${levels(audio)}${notes && `. Check the sound: ${notes}`}`
}

/** Agents read the notes, too, and find their tools named there. */
const withoutTools = (note: string) =>
  note
    .replace(", which check reports as audio-clipping", "")
    .replace("Run check, fix it there, and export again", "Lower the clips there, and export again")
    .replace(" or audio_enhance the voice", "")

function levels(audio: ExportedAudio | undefined): string {
  if (audio?.lufs == null || audio.truePeak == null) return ""
  const { lufs, truePeak, target } = audio
  const isMissed = target != null && Math.abs(lufs - target) > 1
  return ` · ${lufs} LUFS${isMissed ? ` (aimed at ${target})` : ""} · ${signed(truePeak)} dBTP`
}

/** Any earlier, an estimate swings too far to be shown. */
const ESTIMATE_FROM = 0.03

function renderingStatus({ progress, startedAt }: JobView, now: number): string {
  const elapsed = (now - Date.parse(startedAt)) / 1000
  const text = `Rendering · ${percent(progress)}`
  if (progress < ESTIMATE_FROM || elapsed <= 0) return text
  return `${text} · about ${clock((elapsed * (1 - progress)) / progress)} left`
}

const DISK_FULL =
  "The disk is full, so the file could not be written. Free some space or choose another folder, then export again."
const mayNotWrite = (folder: string) => `Pelmor may not write to ${folder}. Choose a folder you own, then export again.`

export function failureSentence(error = ""): string {
  const text = plainError(error)
  if (!text) return "The export failed without a reason. Try again, and check the app log if it fails again."
  if (text === INTERRUPTED) return `${CUT_OFF}.`
  // What a disk refuses is told whole, with what to do about it.
  if (/^The disk\b/.test(text)) return text
  return (
    diskFailure(text) ??
    ffmpegFailure(text) ??
    (/failed to compile/i.test(text)
      ? "The project does not compile, so nothing was rendered. Fix the source, then export again."
      : `The export failed: ${ended(text)}`)
  )
}

/** Why an export didn't start at all. */
export function startFailure(error: string): string {
  const text = plainError(error)
  return /failed to compile/i.test(text)
    ? "The project does not compile, so the export did not start. Fix the source, then export again."
    : `The export did not start: ${ended(text)}`
}

const plainError = (error: string) => error.trim().replace(/^\w*Error:\s*/, "")

function diskFailure(text: string): string | undefined {
  const [, code, path = ""] = /^(EPERM|EACCES|EROFS|ENOSPC|ENOENT)\b[^']*'([^']*)'/.exec(text) ?? []
  if (!code) return undefined
  if (code === "ENOSPC") return DISK_FULL
  return code === "ENOENT" ? `${path} does not exist. Choose another folder, then export again.` : mayNotWrite(path)
}

function ffmpegFailure(text: string): string | undefined {
  const [, reason] = /^ffmpeg:\s*(.*)$/is.exec(text) ?? []
  if (reason === undefined) return undefined
  // It names the hidden file that grows beside the target.
  const refused =
    /(?:^|\s)((?:[a-z]:)?[/\\][^:]*): (?:Operation not permitted|Permission denied|Read-only file system)/i
  const path = refused.exec(reason)?.[1]
  if (path) return mayNotWrite(folderOf(path) || path)
  if (/No space left on device/i.test(reason)) return DISK_FULL
  return `ffmpeg could not write the file: ${ended(reason)} Check the settings and the folder, then try again.`
}

const percent = (share: number) => `${Math.floor(clamp(share, 0, 1) * 100)}%`
const signed = (value: number) => (value > 0 ? `+${value}` : String(value))

function ended(sentence: string): string {
  const text = sentence.replace(/\s+/g, " ").trim()
  return /[.!?]$/.test(text) ? text : `${text}.`
}
