import { z } from "zod"
import { invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { mediaFile, windowEnd, windowStart } from "../../calls/fields"
import { clampedWindow } from "../../calls/times"
import { tool } from "../../calls/tool"
import { type MediaPlaces, openAudio } from "../../library/media-file"
import { ffmpegFailure } from "../../media/ffmpeg"
import { pcmArgs } from "../../media/sound/decode"
import { streamSamples } from "../../media/sound/samples"
import {
  analyzeBeats,
  BEAT_RATE,
  type BeatAnalysis,
  DEFAULT_MAX_TEMPO,
  DEFAULT_MIN_TEMPO,
  MAX_BEAT_SECONDS,
  MAX_TEMPO,
  MIN_BEAT_SECONDS,
  MIN_TEMPO,
  WEAK_BEATS,
} from "../beats/analyze-beats"
import { joined, type Piece, piecesOf } from "../beats/pieces"

const tempoField = z.number().min(MIN_TEMPO).max(MAX_TEMPO).optional()

export const mediaBeats = (places: MediaPlaces) =>
  tool({
    name: "media_beats",
    title: "Find the beats of music",
    description:
      "Finds the tempo, every beat and the first beat of each bar (downbeats), in seconds of the file. Cut, or start a movement, on a downbeat: a clip that plays the music from `sourceIn` hears the beat at (beat - sourceIn) after its start. confidence tells how far to trust them.",
    example: { projectId: "teaser", path: "song.mp3" },
    input: {
      ...mediaFile,
      start: windowStart,
      end: windowEnd,
      minTempo: tempoField.describe(
        `The slowest tempo to look for, in beats a minute. Defaults to ${DEFAULT_MIN_TEMPO}. Raise it when the beats come half as fast as you hear them.`,
      ),
      maxTempo: tempoField.describe(
        `The fastest tempo to look for. Defaults to ${DEFAULT_MAX_TEMPO}. Lower it when the beats come twice as fast.`,
      ),
    },
    readOnly: true,
    async run({ minTempo, maxTempo, ...given }, { signal }) {
      const { file, duration } = await openAudio(places, given, signal)
      const [start, end] = clampedWindow(given, duration)
      const span = round(end - start)
      if (span < MIN_BEAT_SECONDS) {
        throw invalidInput(
          `That span is ${span} s, and finding a beat takes at least ${MIN_BEAT_SECONDS} s. Pass a longer span.`,
        )
      }
      if (span > MAX_BEAT_SECONDS) {
        throw invalidInput(
          `That span is ${span} s, and one call covers at most ${MAX_BEAT_SECONDS} s. Split it with start and end.`,
        )
      }
      const [slowest, fastest] = [minTempo ?? DEFAULT_MIN_TEMPO, maxTempo ?? DEFAULT_MAX_TEMPO]
      if (slowest * 1.25 > fastest) {
        throw invalidInput(
          `minTempo (${slowest}) and maxTempo (${fastest}) leave too little room. Keep maxTempo at least a quarter above minTempo, or pass both.`,
        )
      }
      const samples = await readSound(file, start, end, signal)
      if (samples.length === 0) {
        throw invalidInput(
          "No audio could be decoded from that span. Try another window, or check the file with media_probe.",
        )
      }
      const pieces: (Piece & { beats: BeatAnalysis })[] = []
      for (const piece of separatePieces(samples)) {
        const sound = samples.subarray(piece.start * BEAT_RATE, piece.end * BEAT_RATE)
        const beats = await analyzeBeats(sound, { minTempo, maxTempo }, signal)
        pieces.push({ ...piece, beats })
      }
      const found = joined(pieces)
      const inFile = (time: number) => round(start + time)
      const heard = pieces.map(({ beats, ...piece }) => {
        return `${inFile(piece.start)}-${inFile(piece.end)} s at ${beats.tempo ?? "no"} beats a minute`
      })
      const note =
        noteOn(found, minTempo !== undefined || maxTempo !== undefined) ??
        (heard.length > 1 ? `There is silence between several pieces of music: ${heard.join(", ")}.` : undefined)
      return {
        ...found,
        beats: found.beats.map(inFile),
        downbeats: found.downbeats.map(inFile),
        ...(note && { note }),
      }
    },
  })

/** All of it, unless a long silence parts it. */
function separatePieces(samples: Float32Array): Piece[] {
  const pieces = piecesOf(samples, BEAT_RATE, MIN_BEAT_SECONDS)
  return pieces.length > 1 ? pieces : [{ start: 0, end: samples.length / BEAT_RATE }]
}

/** Takes the sound as it comes: half an hour at once would hold up everybody else. */
async function readSound(file: string, start: number, end: number, signal: AbortSignal): Promise<Float32Array> {
  const samples = new Float32Array(Math.ceil((end - start + 1) * BEAT_RATE))
  let length = 0
  const take = (piece: Int16Array) => {
    for (const sample of piece) samples[length++] = sample / 32_768
  }
  const args = await pcmArgs(file, { rate: BEAT_RATE, start, end })
  const { code, stderr } = await streamSamples("s16", 1, args, take, signal)
  if (code !== 0) throw ffmpegFailure(stderr, code, 3)
  return samples.subarray(0, length)
}

function noteOn({ tempo, confidence }: BeatAnalysis, isBounded: boolean): string | undefined {
  if (tempo === null) {
    return isBounded
      ? "No beat was found between those tempos. Leave minTempo and maxTempo out to look at all of them."
      : "No beat was found. See with media_waveform what the span holds."
  }
  if (confidence >= WEAK_BEATS) return undefined
  return "These beats are a guess: the sound has no clear pulse here. Don't cut on them; cut on what is said or seen, or pick a span with drums."
}
