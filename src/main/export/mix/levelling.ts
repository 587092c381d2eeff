import type { ExportedAudio } from "../../../shared/export/job"
import type { AudioClip } from "../../../shared/export/plan"
import { round } from "../../../shared/numbers"
import { log } from "../../log/log"
import { holdPeaks, MOST_ADDED_DB } from "./hold-peaks"
import { fileLevels } from "./levels"
import { listenTo } from "./listen"
import { MAX_LOUDNESS_GAIN_DB, masterNotes } from "./loudness-notes"
import type { Master } from "./master"

/** What the first of two passes decides for the second, which writes the file. */
export interface Levelling {
  /** The LUFS asked for; null where the mix keeps its own level. */
  target: number | null
  /** Absent when the mix could not be measured. */
  master?: Master
  notes: string[]
  /** The same for people. */
  plainNotes?: string[]
}

/**
 * Listens to a mix and works out what brings it to a loudness. An export is never lost to this: at worst it keeps its
 * level. `codec` are ffmpeg's arguments for one that can raise the peaks.
 */
export async function levelling(
  clips: readonly AudioClip[],
  duration: number,
  asked: number,
  ceilingDb: number,
  signal?: AbortSignal,
  onProgress?: (done: number) => void,
  codec?: readonly string[],
): Promise<Levelling> {
  try {
    const reading = await listenTo({ clips, duration }, signal, onProgress)
    const master = { gainDb: loudnessGain(reading.lufs, asked), ceilingDb }
    const notes = masterNotes(reading, master, asked)
    const plainNotes = masterNotes(reading, master, asked, "person")
    const mayRise = codec && reading.peakDb + master.gainDb > ceilingDb - MOST_ADDED_DB
    const held = mayRise ? await holdPeaks(clips, duration, master, codec, signal) : master
    return { target: asked, master: held, notes, plainNotes }
  } catch (error) {
    if (signal?.aborted) return { target: null, notes: [] }
    const { message } = error as Error
    log("warn", `[export] could not measure the mix's loudness: ${message}`)
    const note = `The mix's loudness could not be measured (${message}), so the file keeps the mix's own level instead of ${asked} LUFS. Export again to level it; check measures the same mix.`
    return { target: null, notes: [note] }
  }
}

/** How far a mix is raised, or lowered, to reach a loudness. */
function loudnessGain(lufs: number | null, target: number): number {
  return lufs === null || !Number.isFinite(lufs) ? 0 : Math.min(MAX_LOUDNESS_GAIN_DB, round(target - lufs, 2))
}

/** The sound of a written file. One that can't be measured is still a good file. */
export async function writtenAudio(
  path: string,
  duration: number,
  { target, master, notes, plainNotes }: Levelling,
  signal?: AbortSignal,
): Promise<ExportedAudio | undefined> {
  const about = { target, ...(master && { gainDb: master.gainDb }), ...(notes.length > 0 && { notes, plainNotes }) }
  try {
    const { lufs, truePeak } = await fileLevels(path, duration, signal)
    return { lufs: measured(lufs), truePeak: measured(truePeak), ...about }
  } catch (error) {
    if (!signal?.aborted) log("warn", `[export] could not measure ${path}: ${(error as Error).message}`)
    return notes.length > 0 ? { lufs: null, truePeak: null, ...about } : undefined
  }
}

const measured = (value: number | null) => (value !== null && Number.isFinite(value) ? round(value, 1) : null)
