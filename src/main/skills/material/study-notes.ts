/*
 * Turns the measurements of a reference video into Markdown notes. `studyNotes` does the
 * arithmetic that is left, such as the cuts per minute and the median shot, and small helpers put
 * times, movement and picture shape into words. Nothing is read or written here, and the picture
 * paths are printed as they were passed in.
 */
import { round } from "../../../shared/numbers"
import type { Moment, Study } from "./study"

export interface StudyFacts {
  /** The reference's name. */
  file: string
  duration: number
  /** How much of it was looked at, from the start. */
  studied: number
  width?: number
  height?: number
  fps?: number
  /** In LUFS. */
  loudness?: number
  result: Study
  /** Pictures, by their paths from the references' folder. */
  overview?: string
  /**
   * Listed in the order given, each with the moment that its picture shows.
   */
  strips: readonly { moment: Moment; file: string }[]
}

const SHOTS_LISTED = 40

/** What an agent reads in place of a reference video. */
export function studyNotes({ file, duration, studied, loudness, result, overview, strips, ...shape }: StudyFacts) {
  const { cuts, shots, moving, motion } = result
  // Sorts a copy, because the shots are also listed in their own order further down. The median is
  // the item at half the length, so of 1, 2, 3 and 4 it is 3. There must be at least one shot.
  const sorted = shots.toSorted((a, b) => a - b)
  // The rate is taken over the studied part, not the whole length: 2 cuts in 6 s make 20 a minute.
  const perMinute = studied > 0 ? Math.round((cuts.length * 60) / studied) : 0
  const more = shots.length > SHOTS_LISTED ? ", …" : ""
  const lines = [
    `# ${file}`,
    "",
    "Measured by Pelmor from the picture and sound. Numbers are exact; what they mean for an edit is yours to judge, so open the strips before you write about style.",
    "",
    "## Measures",
    "",
    `- Length: ${seconds(duration)}${studied < duration ? ` (the first ${seconds(studied)} studied)` : ""}, ${shapeOf(shape)}`,
    `- Cuts: ${cuts.length} (${perMinute} a minute)`,
    `- Shots: median ${seconds(sorted[sorted.length >> 1]!)}, shortest ${seconds(sorted[0]!)}, longest ${seconds(sorted.at(-1)!)}`,
    `- Shot lengths in order: ${shots.slice(0, SHOTS_LISTED).join(", ")}${more}`,
    `- Between cuts: ${busyness(motion)} (${Math.round(moving * 100)}% of moments move)`,
    ...(loudness === undefined ? [] : [`- Loudness: ${loudness.toFixed(1)} LUFS integrated`]),
    "",
    "## Frames",
    "",
    ...(overview ? [`- Overview, the whole length on one sheet: ${overview}`] : []),
    ...strips.map(({ moment, file }) => `- ${seconds(moment.time)}, ${SHOWS[moment.kind]}: ${file}`),
    "",
    "Each strip is 12 frames, 12 a second, labelled with times. Read motion from them: what moves, from where, how fast it starts and settles, whether it overshoots, and what changes at the cut. For the words, run media_transcribe on the video.",
    "",
  ]
  return lines.join("\n")
}

/**
 * Keyed by a moment's kind, so a new kind needs its words here.
 */
const SHOWS = {
  cut: "a cut: how one shot hands over to the next",
  motion: "movement without a cut: a title, caption, graphic or camera move",
}

const seconds = (time: number) => `${round(time, 2)} s`

/**
 * The limits belong to the higher step: 0.01 is already moderate, and 0.04 is busy.
 */
function busyness(motion: number): string {
  if (motion < 0.01) return "calm, mostly still shots"
  return motion < 0.04 ? "moderate movement inside shots" : "busy, a lot moves inside shots"
}

const ASPECTS = [
  [16, 9],
  [9, 16],
  [1, 1],
  [4, 5],
  [4, 3],
  [21, 9],
] as const

function shapeOf({ width, height, fps }: Pick<StudyFacts, "width" | "height" | "fps">): string {
  const rate = fps ? `, ${Math.round(fps)} fps` : ""
  if (!width || !height) return `unknown size${rate}`
  // The tolerance lets sizes that are a few pixels off keep their familiar name: 1366×768 is still
  // 16:9. Without a match the ratio is written out, as in 2.00:1 for 2000×1000.
  const known = ASPECTS.find(([across, down]) => Math.abs(across / down - width / height) < 0.02)
  return `${width}×${height} (${known ? known.join(":") : `${(width / height).toFixed(2)}:1`})${rate}`
}
