/*
 * Cleans a voice recording into a new file and, if a scene is given, points that scene's clips to
 * it. `run` first checks all that can fail quickly, then has `cleanSpeech` write to a partial
 * file, which gets its final name only when it is whole. Calls for the same target wait for each
 * other. After that the project is told of its new asset, and `switchClips` looks the scene up
 * afresh and edits each clip that plays the recording.
 */
import { rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { z } from "zod"
import type { AudioClip } from "../../../shared/export/plan"
import { Failure, invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { mediaFile, outputSoundField } from "../../calls/fields"
import { outputFile } from "../../calls/output"
import { tool } from "../../calls/tool"
import { makeFolder, pathWithin, sameFile } from "../../files/paths"
import { madeFiles } from "../../files/project/made-files"
import { ownMediaPlace } from "../../files/project/own-files"
import { serial } from "../../files/serial"
import { localMedia, type MediaPlaces } from "../../library/media-file"
import { probe } from "../../media/probe"
import { untilAborted } from "../../processes/until-aborted"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import {
  type CleaningStage,
  type CleaningTools,
  type CleaningWishes,
  cleanSpeech,
  DEFAULT_CLEANING,
} from "../clean/clean-speech"
import { cleanedExtension, cleanedPath, isCleaned } from "../clean/cleaned-file"
import type { Levels } from "../clean/levels"
import { sceneSound } from "../scene-sound"

/** How far the whole work is when a stage begins, and when it ends. */
const STAGES: Record<CleaningStage, [from: number, to: number, says: string]> = {
  decoding: [0, 0.05, "Reading the sound"],
  denoising: [0.05, 0.75, "Removing noise"],
  measuring: [0.75, 0.85, "Measuring the loudness"],
  writing: [0.85, 1, "Writing the file"],
}

/**
 * Of the transcriber only `denoise` is used, which `cleanSpeech` gets as one of its tools.
 */
type Uses = MediaPlaces & { projects: Projects; worker: Worker; transcriber: Pick<CleaningTools, "denoise"> }

export const audioEnhance = ({ projects, sources, worker, transcriber }: Uses) =>
  tool({
    name: "audio_enhance",
    title: "Clean up speech",
    description:
      "Cleans a voice recording of noise, hum and boom, evens it and brings it to a steady loudness, as a new file beside the original; a video keeps its pictures. With scene, the clips of that scene switch to the clean file. Use it on speech only, before you mix.",
    example: { projectId: "teaser", path: "talk.mp4", scene: "main" },
    input: {
      ...mediaFile,
      scene: z.string().optional().describe("The id of a scene whose clips switch to the clean file; needs projectId."),
      output: outputSoundField,
      denoise: z
        .enum(["off", "light", "full"])
        .optional()
        .describe('"light" leaves a little of the room, "off" leaves the noise. Defaults to "full".'),
      voice: z.boolean().optional().describe("false leaves out the equalizer and the compressor."),
      loudness: z
        .number()
        .min(-70)
        .max(-5)
        .nullable()
        .optional()
        .describe("LUFS to bring it to, or null to keep its level. Defaults to -16.")
        .meta({ examples: [-16] }),
    },
    async run({ path, projectId, scene, output, ...asked }, { signal, progress }) {
      // Taken before any waiting, so `seconds` in the answer also counts the time spent behind
      // another call for the same file.
      const started = performance.now()
      const project = projectId ? requireProject(projects, projectId) : undefined
      if (scene && !project) {
        throw invalidInput(
          "scene needs projectId: pass the project whose clips should switch to the cleaned file, or leave scene out.",
        )
      }
      // The file itself, whatever form the path had. `switchClips` later compares the clips' files
      // with it.
      const source = await localMedia({ projects, sources }, { path, projectId })
      if (isCleaned(source)) {
        throw invalidInput(
          `${basename(source)} is already a cleaned file. Pass the original recording instead, so the clean-up is not applied twice.`,
        )
      }
      const probed = await probe(source, signal)
      if (probed.type !== "video" && probed.type !== "audio") {
        throw invalidInput(
          `${basename(source)} is not a video or audio file. Pass a recording; media_probe shows what a file holds.`,
        )
      }

      // An unknown scene is told of before the work, which takes minutes.
      if (project && scene) await heardIn(project.id, scene)

      // For the loudness, null is a wish of its own: keep the level. `??` would turn it into the
      // default, so only undefined is replaced here.
      const settings: CleaningWishes = {
        denoise: asked.denoise ?? DEFAULT_CLEANING.denoise,
        voice: asked.voice ?? DEFAULT_CLEANING.voice,
        loudness: asked.loudness === undefined ? DEFAULT_CLEANING.loudness : asked.loudness,
      }
      const extension = cleanedExtension(source, probed)
      // In a project the place follows from the source, below `assets`, and `output` plays no
      // part. `extension` begins with a dot, which `outputFile` gets without: ".wav" becomes
      // "wav".
      const wanted = project
        ? await ownMediaPlace(project.dir, join("assets", cleanedPath(join(project.dir, "assets"), source, extension)))
        : await outputFile(output, "clean", extension.slice(1))
      await makeFolder(dirname(wanted))
      // Hidden, and in the folder of the target: "a.mp4" is written as ".a.mp4.partial.mp4". The
      // real extension stays at the end. The name depends on the target alone, so it also serves
      // as the key by which `serial` queues the calls.
      const partial = join(dirname(wanted), `.${basename(wanted)}.partial${extension}`)
      const clean = async () => {
        try {
          const cleaned = await cleanSpeech(source, partial, settings, {
            // Wrapped, so that it is called on the transcriber and keeps its `this`.
            denoise: (...given) => transcriber.denoise(...given),
            signal,
            // Maps the progress of a stage onto its share of the whole: denoising that is half
            // done gives 0.05 + 0.7 * 0.5 = 0.4. While the total is still 0, the stage stands at
            // its beginning, which avoids a division by zero.
            onProgress(stage, done, total) {
              const [from, to, says] = STAGES[stage]
              progress(from + (to - from) * (total > 0 ? done / total : 0), says)
            },
          })
          // An abort may come when the cleaning has just ended. Without this line the file would
          // still be put in place after the caller had given up.
          signal.throwIfAborted()
          return { ...cleaned, target: await (await madeFiles(project?.dir)).place(partial, wanted) }
        } finally {
          // Runs after success and failure alike. With `force` it is no error if the partial file
          // is already gone or was never written.
          await rm(partial, { force: true })
        }
      }
      // Two at once would write the same file.
      const { target, ...cleaned } = await untilAborted(serial(partial, clean), signal)

      // Null without a project, and also if the file ended up outside `assets`. No clip is
      // switched then, as there is no path to write as its `src`.
      const libraryPath = project ? (pathWithin(join(project.dir, "assets"), target) ?? null) : null
      // Sent before the clips are switched, so the new file is announced even if the switch fails.
      if (project) projects.emit("assets", project.id)
      const switched = project && scene && libraryPath ? await switchClips(project.id, scene, source, libraryPath) : []
      // `settings` holds what was really used, defaults included. With two dropped tracks the note
      // says that the first of 3 was kept.
      return {
        path: target,
        libraryPath,
        type: cleaned.type,
        duration: cleaned.duration,
        settings,
        before: rounded(cleaned.before),
        after: rounded(cleaned.after),
        switched,
        seconds: round((performance.now() - started) / 1000, 1),
        ...(cleaned.droppedTracks > 0 && {
          note: `Only the first of ${cleaned.droppedTracks + 1} audio tracks was kept.`,
        }),
      }

      // Called twice: before the work only to see that the scene can be read, its answer unused,
      // and after it for the clips as they are by then.
      async function heardIn(project: string, scene: string): Promise<AudioClip[]> {
        await projects.ensureCompiles(project)
        return (await sceneSound(worker, project, scene, signal)).clips
      }

      /** Has the scene's clips play the clean file in place of the recording. */
      async function switchClips(project: string, scene: string, recording: string, src: string): Promise<string[]> {
        // A clip that is cut or looped comes back in several parts with one address. The set makes
        // a single edit of them. Clips without an address can't be edited and are passed over.
        const addresses = new Set<string>()
        for (const clip of await heardIn(project, scene))
          if (clip.source && (await sameFile(clip.path, recording))) addresses.add(clip.source)
        // A scene that doesn't play the recording is no error: the answer then has an empty
        // `switched`.
        if (addresses.size === 0) return []
        const edits = [...addresses].map((source) => ({ kind: "set" as const, source, props: { src } }))
        // A single skipped edit makes the call fail. The cleaned file stays where it is, and the
        // message gives its path so that it can still be used.
        const { skipped } = await projects.edit(project, edits, { label: "Clean up voice", agent: true })
        if (skipped.length === 0) return [...addresses]
        throw new Failure(
          "failed",
          `The cleaned file is at ${src}, but the clips could not be switched to it (${skipped.join("; ")}). Set their src to it by hand.`,
        )
      }
    },
  })

/**
 * Null stands for a value that could not be given and is passed on as null. The checks compare
 * with null, so a level of 0 is still rounded as a number.
 */
const rounded = ({ lufs, noiseFloorDb }: Levels) => ({
  lufs: lufs === null ? null : round(lufs, 1),
  noiseFloorDb: noiseFloorDb === null ? null : round(noiseFloorDb, 1),
})
