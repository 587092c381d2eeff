import type { Region, TimedWord } from "../timed-words"
import { loudRuns, noiseFloor, ofLevel, timeAbove } from "./energies"
import { betweenChunks, lengthOf, meets, missedSpeech, packSpeech, type SpeechChunk } from "./regions"

// How a recording is read. Detected speech comes first in chunks; what gave no words there is read once more by itself,
// and so is all that nobody seemed to speak in, since the detector misses whispers and voices under music.

/** The longest stretch that is read at once, but for the pauses around it. */
export const CHUNK_US = 20_000_000
/** How far a stretch reaches into the pauses around it. */
const CONTEXT_US = 300_000
/** Silence around a stretch that begins in the middle of things. */
const LEAD_IN_US = 250_000
/** Shorter speech without words is a breath or a click. */
const MISSED_US = 500_000

const BETWEEN_US = 500_000
const AUDIBLE_DB = -60
const AUDIBLE_US = 250_000

/** What counts as a sound that should have given words. */
const SOUND_DB = -50
const ABOVE_FLOOR_DB = 15
const SOUND_US = 3_000_000

/** Recognizes a stretch with silence around it. Its words have the recording's own times, and may reach into the silence. */
export type ReadSpeech = (startUs: number, endUs: number, leadInUs: number) => Promise<TimedWord[]>

export interface Recognized {
  /** In order of time; none overlaps another. */
  words: TimedWord[]
  /** Detected speech without words, also after a second reading. */
  unheard: Region[]
  /** Sound outside detected speech that gave no words: music, noise, or a voice that nobody noticed. */
  sounds: Region[]
}

export async function recognizeSpeech(
  speech: readonly Region[],
  energies: Float64Array,
  durationUs: number,
  read: ReadSpeech,
  onProgress: (done: number, total: number) => void = () => {},
): Promise<Recognized> {
  const chunks = packSpeech(speech, durationUs, CHUNK_US, CONTEXT_US)
  const between = betweenChunks(chunks, durationUs, energies, BETWEEN_US, CHUNK_US).filter(
    (piece) => timeAbove(energies, piece, ofLevel(AUDIBLE_DB)) >= AUDIBLE_US,
  )
  const passes: (Region | SpeechChunk)[] = [...chunks, ...between].sort((a, b) => a.startUs - b.startUs)
  const soundLevel = soundLevelOf(energies)
  const found: Recognized = { words: [], unheard: [], sounds: [] }
  onProgress(0, passes.length)
  for (const [i, pass] of passes.entries()) {
    if ("speech" in pass) await readChunk(pass, read, found)
    else await readBetween(pass, read, found, (region) => loudRuns(energies, region, soundLevel, SOUND_US))
    onProgress(i + 1, passes.length)
  }
  return found
}

/** Well above the recording's noise. Music without a pause has no floor that means anything, so that has a limit. */
function soundLevelOf(energies: Float64Array): number {
  const floor = Math.min(noiseFloor(energies), ofLevel(SOUND_DB))
  return Math.max(ofLevel(SOUND_DB), floor * ofLevel(ABOVE_FLOOR_DB))
}

async function readChunk(chunk: SpeechChunk, read: ReadSpeech, { words, unheard }: Recognized): Promise<void> {
  const { startUs, endUs } = chunk
  let heard = clampWords(await read(startUs, endUs, 0), startUs, endUs)
  for (const gap of missedSpeech(chunk, heard, MISSED_US, CONTEXT_US)) {
    const again = clampWords(await read(gap.startUs, gap.endUs, LEAD_IN_US), gap.startUs, gap.endUs)
    // No word is counted twice.
    const added = again.filter((word) => !heard.some((known) => meets(word, known)))
    heard = mergeWords(heard, added)
  }
  unheard.push(...missedSpeech(chunk, heard, MISSED_US, 0))
  words.push(...heard)
}

async function readBetween(
  piece: Region,
  read: ReadSpeech,
  { words, sounds }: Recognized,
  loudIn: (region: Region) => Region[],
): Promise<void> {
  const { startUs, endUs } = piece
  const heard = clampWords(await read(startUs, endUs, LEAD_IN_US), startUs, endUs)
  words.push(...heard)
  for (const sound of wordless(piece, heard).flatMap(loudIn)) {
    const last = sounds.at(-1)
    if (last?.endUs === sound.startUs) last.endUs = sound.endUs
    else sounds.push(sound)
  }
}

/** The stretches without words that are long enough for a sound. */
function wordless({ startUs, endUs }: Region, words: readonly TimedWord[]): Region[] {
  let cursor = startUs
  return [...words, { startUs: endUs, endUs }].flatMap((word) => {
    const stretch = { startUs: cursor, endUs: word.startUs }
    cursor = Math.max(cursor, word.endUs)
    return lengthOf(stretch) >= SOUND_US ? [stretch] : []
  })
}

/** Holds the words of one reading inside its stretch, one after another. */
export function clampWords(words: readonly TimedWord[], startUs: number, endUs: number): TimedWord[] {
  const clamped: TimedWord[] = []
  let floor = startUs
  for (const word of words) {
    const start = Math.max(floor, word.startUs)
    if (start >= endUs) break
    floor = Math.min(endUs, Math.max(start + 1, word.endUs))
    clamped.push({ ...word, startUs: start, endUs: floor })
  }
  return clamped
}

/** Both lists are in order, and the sort keeps the first's word first where two start together. */
const mergeWords = (a: readonly TimedWord[], b: readonly TimedWord[]) =>
  [...a, ...b].sort((one, other) => one.startUs - other.startUs)
