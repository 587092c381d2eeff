/*
 * Writes the volume keyframes that take music down while somebody speaks. `run` has the worker
 * list the scene's sounds, parts them into the `bed` (the music) and the others, lets `findVoices`
 * tell when there is speech, and measures voice and music. From these come levels, then keyframes
 * in seconds of the scene, which `keysInFile` turns into times of the file just before they are
 * written. The worker is asked a second time after the measuring, and the edit goes ahead only if
 * the bed is still the same. The helpers below `run` build the JSX and the notes of the answer.
 */
import { isDeepStrictEqual } from "node:util"
import { z } from "zod"
import type { AudioClip } from "../../../shared/export/plan"
import { Failure, invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { fileOf, splitDrawn } from "../../../shared/source/address"
import type { Edit } from "../../../shared/source/edits"
import { projectIdField } from "../../calls/fields"
import { tool } from "../../calls/tool"
import { mixLoudness } from "../../export/mix/levels"
import { decodePcm } from "../../media/sound/decode"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import {
  activeRanges,
  type DuckLevels,
  duckKeyframes,
  duckLevels,
  INAUDIBLE_LU,
  keysInFile,
  lowPauses,
  merged,
  type Span,
  UNDER_VOICE_LU,
  type VolumeKey,
} from "../ducking"
import { changedMeanwhile, isNamed, sceneSound } from "../scene-sound"
import { type SpeechFinder, spokenSpans } from "../spoken-spans"

/**
 * Samples in a second. `LEVELS` passes it both to the decoder and to `activeRanges`, and the two
 * must agree or the ranges would come out stretched.
 */
const VOICE_RATE = 16_000

/**
 * Of the transcriber only `findSpeech` is needed, so `findVoices` can put `LEVELS` in its place.
 */
interface Uses {
  projects: Projects
  worker: Worker
  transcriber: SpeechFinder
}

export const audioDuck = ({ projects, worker, transcriber }: Uses) =>
  tool({
    name: "audio_duck",
    title: "Lower music under speech",
    description:
      "Writes volume keyframes on a music clip, so that it steps back under the speech of its scene and comes up in the pauses. Levels are measured as the export mixes them. Call it again after you move clips: it replaces its earlier keyframes.",
    example: { projectId: "teaser", scene: "main", music: "song", voice: ["talk"] },
    input: {
      projectId: projectIdField,
      scene: z.string().min(1).describe("The scene's id."),
      music: z.string().min(1).describe("The id of the <audio> or <video> to lower."),
      voice: z
        .array(z.string())
        .optional()
        .describe("The ids of the speech clips. Defaults to every other clip in which somebody speaks."),
      underVoice: z
        .number()
        .nonnegative()
        .optional()
        .describe(`How far the music lies under the voice, in LU. Defaults to ${UNDER_VOICE_LU}.`),
      amountDb: z
        .number()
        .max(0)
        .optional()
        .describe("Dips the music by so many dB instead, such as -12.")
        .meta({ examples: [-12] }),
      attack: z.number().nonnegative().optional().describe("Seconds to go down in, before a phrase. Defaults to 0.2."),
      release: z.number().nonnegative().optional().describe("Seconds to come back in, after it. Defaults to 0.5."),
    },
    // The defaults for attack and release stand here and again in the descriptions of the input
    // above, so change them together.
    async run({ projectId, scene, music, voice, underVoice, amountDb, attack = 0.2, release = 0.5 }, { signal }) {
      const { id: project } = requireProject(projects, projectId)
      if (amountDb !== undefined && underVoice !== undefined) {
        throw invalidInput(
          "Pass underVoice or amountDb, not both: underVoice places the music under the voice's loudness, amountDb dips it from its own volume.",
        )
      }
      await projects.ensureCompiles(project)
      // One music clip may come back as several parts. Times are worked out over the whole bed,
      // while source, volume and earlier keyframes are read from `first` alone.
      const { clips, duration } = await sceneSound(worker, project, scene, signal)
      const bed = clips.filter((clip) => isNamed(clip, music))
      const [first] = bed
      const unheard = [music, ...(voice ?? [])].find((name) => !clips.some((clip) => isNamed(clip, name)))
      if (unheard !== undefined || !first?.source) {
        throw new Failure(
          "not-found",
          `No audible clip in scene ${scene} has the id "${unheard ?? music}". Check the id in the source and make sure the clip is not muted.`,
        )
      }
      // The address as the source writes it. The new track is inserted into this element, so it
      // also decides what else would be changed.
      const { written } = splitDrawn(first.source)
      // What a component draws has the same keyframes wherever it is used.
      const elsewhere = await worker.ask("drawn-elsewhere", { projectId: project, id: scene, source: written }, signal)
      // Thrown before the voices are looked for, as the listening is the slow part.
      if (elsewhere.length > 0) throw sharedMusic(music, scene, elsewhere)
      const others = clips.filter((clip) => !bed.includes(clip))
      const asked = voice ? others.filter((clip) => voice.some((name) => isNamed(clip, name))) : others
      const { voices, spoken, isGuess } = await findVoices(asked, voice !== undefined, transcriber, signal)
      // Voices that were named but not heard pass this check: the clips are there, and a later
      // check answers that they are silent.
      if (asked.length === 0 || (voices.length === 0 && !voice)) {
        throw new Failure(
          "not-found",
          `Scene ${scene} has no voice clip to duck under. Pass voice with the ids of the speech clips.`,
        )
      }
      // Made once for two cases: the voice has no measurable loudness, or no speech falls where
      // the music plays.
      const silentVoice = new Failure(
        "not-found",
        "The voice clips are silent wherever the music plays, so there is nothing to duck. Check their timing with media_waveform.",
      )
      // The spoken spans go along, so that the level is that of the speech. Clips may speak at the
      // same time, so overlapping spans are joined first.
      const { lufs: voiceLufs } = await mixLoudness(voices, duration, signal, merged(spoken, 0))
      if (voiceLufs === null) throw silentVoice
      // The music as it would sound with its own volume at 0 dB: only the scene's share of the
      // level stays, and keyframes and fades are left out. Without this, the keyframes of an
      // earlier call would be measured as part of the music, and each new call would start from
      // another level.
      const unity = bed.map((part) => ({ ...part, volumeDb: part.sceneDb, volumeTrack: undefined, fades: undefined }))
      const { lufs: unityLufs } = await mixLoudness(unity, duration, signal)
      if (unityLufs === null) {
        throw new Failure(
          "failed",
          `${music} is silent, so there is no level to set. Check its file and trim with media_waveform.`,
        )
      }

      // The clip's own volume, without the scene's share: at -10 dB in all, of which the scene
      // gives -4, it is -6.
      const volumeDb = first.volumeDb - first.sceneDb
      const levels = duckLevels({ voiceLufs, unityLufs, volumeDb, underVoice, amountDb })
      // From here on a part has a start and an end in seconds of the scene. The `duration` in this
      // callback is the part's and hides the scene's.
      const parts = bed.map(({ at, duration, ...part }) => ({ ...part, start: at, end: at + duration }))
      // From the first start to the last end, gaps included: parts at 2-6 s and 10-14 s give 2 to
      // 14.
      const [from, to] = [Math.min(...parts.map(({ start }) => start)), Math.max(...parts.map(({ end }) => end))]
      const keys = duckKeyframes(spoken, { ...levels, attack, release, from, to })
      // A pause shorter than attack and release together leaves no time to come up and go down
      // again, so it is bridged. With the defaults that is 0.7 s: speech at 1-3 s and 3.5-5 s
      // becomes one span of 1-5 s. Spans that touch no part of the music are dropped.
      const ducked = merged(spoken, attack + release).filter((span) =>
        parts.some(({ start, end }) => span.end > start && span.start < end),
      )
      if (ducked.length === 0 || keys.length === 0) throw silentVoice
      const inFile = keysInFile(keys, parts)
      // A volume track that is already there is removed in the same edit, so a second call
      // replaces the keyframes and doesn't add a second track.
      const before = first.volumeTrackSource && splitDrawn(first.volumeTrackSource).written
      const edits: Edit[] = [
        ...(before ? [{ kind: "remove" as const, source: before }] : []),
        { kind: "insert", parent: written, jsx: volumeTrack(inFile) },
      ]
      // Listening takes long, and people go on with their levels.
      const now = (await sceneSound(worker, project, scene, signal)).clips.filter((clip) => isNamed(clip, music))
      // Compared by value and in every field, so a part that was moved, trimmed or set to another
      // volume stops the write.
      if (!isDeepStrictEqual(now, bed)) throw changedMeanwhile(music)
      const { skipped } = await projects.edit(project, edits, { label: "Duck music", agent: true, isWhole: true })
      if (skipped.length > 0) {
        throw new Failure(
          "failed",
          `The keyframes could not be written (${skipped.join("; ")}). If the clip is rendered by a loop, unroll the loop and call this again.`,
        )
      }

      // With a voice at -16 LUFS, music at -14 and a low level of -20 dB, the music comes to -34,
      // which is 18 LU under the voice.
      const under = voiceLufs - (unityLufs + levels.lowDb)
      // True if each part lies low from end to end, save for the ramps. With the defaults, a part
      // at 0-20 s is covered by a span of 0.15-19.6 s, as it begins by 0.2 and ends after 19.5.
      const isCovered = parts.every(({ start, end }) =>
        ducked.some((span) => span.start <= start + attack && span.end >= end - release),
      )
      const notes = [
        ...(isGuess
          ? [
              "Speech detection could not be downloaded, so every other sound counted as a voice. Pass voice if some are none.",
            ]
          : []),
        ...(isCovered
          ? [`The voice never pauses for longer than ${round(attack + release)} s, so the music holds one level.`]
          : []),
        ...repeatNotes(lowPauses(keys, inFile, parts)),
        ...levelNotes(levels, volumeDb, under, underVoice ?? UNDER_VOICE_LU),
      ]
      // `musicLufs` is the loudness while the music is low. `openVolumeDb` is given only where the
      // level in the pauses is another one.
      return {
        keyframes: inFile.length,
        ducked: ducked.map((span) => ({ start: round(span.start), end: round(span.end) })),
        file: fileOf(written),
        levels: {
          voiceLufs: round(voiceLufs, 1),
          musicLufs: round(unityLufs + levels.lowDb, 1),
          underVoice: round(under, 1),
          volumeDb: round(levels.lowDb, 1),
          ...(levels.baseDb !== levels.lowDb && { openVolumeDb: round(levels.baseDb, 1) }),
        },
        ...(notes.length > 0 && { notes }),
      }
    },
  })

/** The clips in which somebody speaks, and when. Where none do, those that are named as voices sing or hum. */
async function findVoices(
  clips: readonly AudioClip[],
  areNamed: boolean,
  transcriber: SpeechFinder,
  signal: AbortSignal,
): Promise<{ voices: AudioClip[]; spoken: Span[]; isGuess: boolean }> {
  // Only an unavailable finder is forgiven, which leaves `speech` undefined. Other errors end the
  // call.
  const speech = await spokenSpans(clips, transcriber, signal).catch((error) => {
    if (error.code !== "unavailable") throw error
  })
  const isHeard = speech?.some((spans) => spans.length > 0)
  // The finder's answer counts if it heard somebody, or if no clips were named. `LEVELS` steps in
  // when the finder is unavailable, or when it heard nobody in clips that were named as voices.
  // Either way there is one list for each clip, in the order of `clips`, which the filter below
  // relies on.
  const spans = speech && (isHeard || !areNamed) ? speech : await spokenSpans(clips, LEVELS, signal)
  const voices = clips.filter((_, i) => spans[i]!.length > 0)
  return { voices, spoken: spans.flat(), isGuess: !speech && !areNamed }
}

/** Takes whatever is heard for speech. */
const LEVELS: SpeechFinder = {
  async findSpeech(path, { start, end, signal }) {
    const samples = await decodePcm(path, { rate: VOICE_RATE, start, end, signal })
    // The ranges count from the first decoded sample, so the start of the stretch is added: 1.5-4
    // s in a stretch from 30 s is 31.5-34 s of the file.
    return activeRanges(samples, VOICE_RATE).map((span) => ({ start: start + span.start, end: start + span.end }))
  },
}

/**
 * Times are written as they are, values with two decimals: -18.256 becomes -18.26.
 */
function volumeTrack(keys: readonly VolumeKey[]): string {
  const lines = keys.map(({ time, value }) => `  <keyframe time={${time}} value={${round(value, 2)}} />`)
  return ['<keyframeTrack property="volume">', ...lines, "</keyframeTrack>"].join("\n")
}

const sharedMusic = (music: string, scene: string, elsewhere: readonly string[]) =>
  new Failure(
    "failed",
    `"${music}" is drawn by the same code in ${elsewhere.join(", ")}, where these keyframes would lower it too, so nothing was written. Write an <audio> of its own into ${scene} in its place, and call this again for that one.`,
  )

const PAUSES_SHOWN = 10

/**
 * Lists the first ten pauses and counts the rest: of 13, the last entry says "3 more".
 */
function repeatNotes(pauses: readonly Span[]): string[] {
  if (pauses.length === 0) return []
  const shown = pauses.slice(0, PAUSES_SHOWN).map(({ start, end }) => `${round(start, 1)}-${round(end, 1)} s`)
  if (pauses.length > shown.length) shown.push(`${pauses.length - shown.length} more`)
  return [
    `The music plays a stretch of its file more than once, with the same keyframes each time, so it stays low in these pauses: ${shown.join(", ")}. To let it come up there, write each repeat as an <audio> of its own, and call this again for each.`,
  ]
}

/**
 * Gives two notes at most: one if the music was raised, and one on a level that misses its aim.
 */
function levelNotes({ lowDb, raised, wanted }: DuckLevels, volumeDb: number, under: number, asked: number): string[] {
  const notes: string[] = []
  if (raised) {
    notes.push(
      `At its own volume (${round(volumeDb, 1)} dB) the music lay further down than the ${asked} LU under the voice that were asked for, so the keyframes raise it to ${round(lowDb, 1)} dB.`,
    )
  }
  // Comes before the check for inaudible music, so music that is held back for its noise gets this
  // note alone, even if it also ends too far down.
  if (wanted !== undefined) {
    notes.push(
      `The music's file is quiet: it would take ${round(wanted, 1)} dB, and is held at ${round(lowDb, 1)} dB, so that its noise doesn't come up with it. A louder file would carry further.`,
    )
  } else if (under >= INAUDIBLE_LU) {
    notes.push(
      `The music ends ${round(under, 1)} LU under the voice, which is too far down to be heard. Leave amountDb out, or pass a smaller underVoice such as ${UNDER_VOICE_LU}.`,
    )
  }
  return notes
}
