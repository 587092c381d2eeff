/*
 * Studies a reference video and returns the files to store beside it, without writing them itself.
 * Colour prints of the frames become change samples, `study` picks the cuts and moments from
 * these, and each moment gets a sheet of frames drawn by the worker. Loudness is measured last,
 * and then the notes are put together from all of it. A file without a picture track or a duration
 * is refused before any of this.
 */
import { basename } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { heardPlace, heardTrack } from "../../../shared/media/probe"
import { round } from "../../../shared/numbers"
import { LOUDNESS_FILTER, measuringSignal, meterLog, parseLoudness } from "../../export/mix/levels"
import { colorChange } from "../../media/frames/color-change"
import { grabFrames } from "../../media/frames/grab-frame"
import { colorPrints } from "../../media/frames/prints"
import { probe } from "../../media/probe"
import type { Worker } from "../../windows/worker"
import { type Moment, STUDY_MAX_S, STUDY_RATE, stripTimes, study } from "./study"
import { studyNotes } from "./study-notes"

const GRID = 16
const OVERVIEW_FRAMES = 12
const FRAME_SIDE = 640

/** What the meter says of silence. */
const SILENT_LUFS = -70

/** A file that goes beside the reference: its path there, and what it holds. */
export type StudyFile = [path: string, content: string | Uint8Array]

/** Looks a reference video over: notes for agents, an overview, and strips of the moments that tell the most. */
export async function studyReference(
  worker: Pick<Worker, "ask">,
  video: string,
  signal: AbortSignal,
): Promise<StudyFile[]> {
  const file = basename(video)
  const { duration = 0, tracks } = await probe(video, signal)
  const picture = tracks.find(({ type }) => type === "video")
  if (!picture || duration <= 0)
    throw invalidInput(`${file} has no moving picture to study. Remove it, or add another.`)
  // Limits the samples and the loudness, but not the overview, which spans the whole duration.
  const studied = Math.min(duration, STUDY_MAX_S)
  const prints = await colorPrints(video, 0, studied, STUDY_RATE, GRID, signal)
  // The first print has nothing before it to compare with, so its change is 0.
  const samples = prints.map(({ time, cells }, i) => ({
    time: round(time),
    change: i > 0 ? colorChange(prints[i - 1]!.cells, cells) : 0,
  }))
  const result = study(samples, studied)

  const folder = `${file}.frames`
  const pictures: StudyFile[] = []
  // Returns the path it stored the sheet under, so the notes name the same path.
  const addSheet = async (name: string, times: readonly number[]): Promise<string> => {
    const path = `${folder}/${name}.png`
    pictures.push([path, await sheet(worker, video, times, signal)])
    return path
  }
  // Half a frame before the end, to stay within the last frame: 10 s at 30 fps gives about 9.983.
  // An unknown rate counts as 30.
  const lastFrame = duration - 0.5 / (picture.fps || 30)
  // Frames come from the middle of twelve equal parts: a 60 s video is shown at 2.5, 7.5 and so on
  // up to 57.5 s.
  const each = duration / OVERVIEW_FRAMES
  const overview = await addSheet(
    "overview",
    Array.from({ length: OVERVIEW_FRAMES }, (_, i) => Math.min((i + 0.5) * each, lastFrame)),
  )
  const strips: { moment: Moment; file: string }[] = []
  for (const [i, moment] of result.moments.entries()) {
    // The number keeps the files in order of time, as in `03-motion-4.0s`.
    const name = `${String(i + 1).padStart(2, "0")}-${moment.kind}-${moment.time.toFixed(1)}s`
    strips.push({ moment, file: await addSheet(name, stripTimes(moment, lastFrame)) })
  }
  const loudness = heardTrack(tracks) && (await loudnessOf(video, heardPlace(tracks), studied, signal))
  const { width, height, fps } = picture
  const notes = studyNotes({ file, duration, studied, width, height, fps, loudness, result, overview, strips })
  return [...pictures, [`${file}.md`, notes]]
}

async function sheet(worker: Pick<Worker, "ask">, video: string, times: readonly number[], signal: AbortSignal) {
  const frames = await grabFrames(video, times, { maxWidth: FRAME_SIDE, maxHeight: FRAME_SIDE, signal })
  // Frames that couldn't be read are left out. The index still counts them, so the labels of the
  // others stay right.
  const images = frames.flatMap((png, i) => (png instanceof Error ? [] : { png, label: `${round(times[i]!, 2)}s` }))
  if (images.length === 0) throw invalidInput(`No frame of ${basename(video)} could be read. Add the video again.`)
  // With as many places as times, the pictures fit on one sheet, and the first result is the one
  // to use.
  const [made] = await worker.ask("sheets", { images, perSheet: times.length }, signal)
  return made!.png
}

async function loudnessOf(
  video: string,
  track: number,
  seconds: number,
  signal: AbortSignal,
): Promise<number | undefined> {
  // `-t` stands before `-i`, so it limits how much of the input is read. `0:a:` counts among the
  // audio streams only.
  const heard = ["-t", String(seconds), "-i", video, "-map", `0:a:${track}`, "-af", LOUDNESS_FILTER]
  const lufs = parseLoudness(await meterLog(heard, measuringSignal(seconds, signal)))
  // Silence comes back as undefined, and the notes then leave the loudness line out.
  return lufs !== null && lufs > SILENT_LUFS ? lufs : undefined
}
