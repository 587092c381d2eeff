/*
 * Three tools with which an agent reads, writes and voices a project's narration script. Each
 * finds the project first and leaves the work to the shared scripts service, then shapes the
 * answer so that empty or needless fields stay out. Writing checks the voice and the scene before
 * anything is saved, so a refused call leaves the script as it was. Voicing reads the script once
 * more afterwards, to tell whether the narration already has its place in the film.
 */
import { z } from "zod"
import { Failure, failureData, invalidInput } from "../../../shared/failure"
import { NARRATION, NARRATION_WORDS, SCRIPT_FILE } from "../../../shared/narration/narration"
import { hasFrontMatter, parseScript, type ScriptMeta } from "../../../shared/narration/script"
import { projectIdField } from "../../calls/fields"
import { type Tool, tool } from "../../calls/tool"
import { untilAborted } from "../../processes/until-aborted"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import type { ScriptState, Scripts } from "../narration/scripts"
import type { Voices } from "../voices"

/** A beat that moved by less than this is where it was, to whoever listens. */
const MOVED_S = 0.05

interface Uses {
  projects: Pick<Projects, "get" | "compile">
  scripts: Scripts
  voices: Pick<Voices, "prepare">
  worker: Worker
}

export const scriptTools = (uses: Uses): Tool[] => {
  const { projects, scripts, voices } = uses
  return [
    tool({
      name: "script",
      title: "Read the narration script",
      description:
        "Reads a project's narration script, script.md, beat by beat: what is said, how long it takes, whether it is voiced (voiced, changed or new) and where it lies in the narration. stale means that script_voice has something to do. Times are seconds; estimated ones are guessed from the words. Most projects have no script.",
      example: { projectId: "teaser" },
      input: { projectId: projectIdField },
      readOnly: true,
      async run({ projectId }) {
        const { exists, meta, error, voice, seconds, beats, narration, stale } = await scripts.read(
          requireProject(projects, projectId).id,
        )
        // The target is repeated outside meta so that it stands next to seconds, the length it is
        // compared with.
        const { target } = meta
        return {
          exists,
          file: SCRIPT_FILE,
          meta,
          error,
          voice,
          seconds,
          target,
          beats: beats.map(shownBeat),
          narration,
          stale,
        }
      },
    }),
    tool({
      name: "script_write",
      title: "Write the narration script",
      description:
        "Writes what a voice will say in a film. Each paragraph of text is one beat, which is read on its own: change a sentence, and only its beat is read again. Write for the ear, one thought to a paragraph. A line that starts with # and a blank is a heading and one with > a note on the picture; neither is read. text replaces all beats; without it only the given fields change.",
      example: {
        projectId: "teaser",
        scene: "main",
        text: "We start at dawn.\n\nNobody talks before the first coffee.",
      },
      input: {
        projectId: projectIdField,
        text: z.string().optional().describe("The whole script: paragraphs with blank lines between them."),
        scene: z.string().optional().describe("The id of the scene that it is for."),
        voice: z
          .string()
          .optional()
          .describe('Who reads it, from voices: "kokoro:af_heart". Empty for the user\'s own choice, the default.'),
        language: z.string().optional().describe('The language of the text, such as "de". Defaults to the voice\'s.'),
        target: z.number().positive().optional().describe("How long the narration should be, in seconds."),
        pronounce: z
          .record(z.string(), z.string())
          .optional()
          .describe('How to say single words: { "Kubernetes": "koo ber net ees" }. Captions keep the written word.'),
      },
      async run({ projectId, text, ...fields }, { signal }) {
        const project = requireProject(projects, projectId).id
        // Only fields that were given remain, so one that was left out isn't taken for a change.
        // An empty string stays: voice "" is how the agent goes back to the user's own choice.
        const meta = Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
        const hasFields = Object.keys(meta).length > 0
        // An empty text counts as given and gets past this check; only a call with nothing at all
        // is refused.
        if (text === undefined && !hasFields) {
          throw invalidInput("Pass text, or a field to change such as voice or scene.")
        }
        // Text that brings its own front matter is a whole script. Fields passed beside it could
        // contradict it, so the two are not mixed.
        const isWhole = text !== undefined && hasFrontMatter(text)
        if (isWhole && hasFields) {
          throw invalidInput("Pass the fields either in text's front matter or as arguments, not both.")
        }
        // Wherever the fields came from, they end up in the same three names, so the checks below
        // hold for front matter and arguments alike.
        const { scene, voice: reader, ...read }: ScriptMeta = isWhole ? parseScript(text).meta : meta
        // With no texts this only checks that the voice can be used. An unknown voice stops the
        // call here, before the write; a blank one is skipped.
        if (reader)
          await voices.prepare({ ...read, voice: reader, quality: "final", texts: [] }).catch(unlessUnavailable)
        if (scene) await requireScene(uses, project, scene, signal)
        // A text "Hello" with scene "main" becomes body "Hello" and meta { scene: "main" }. With a
        // scene alone, body is undefined and the beats stay as they are.
        const change = isWhole ? { text } : { body: text, meta }
        const {
          beats,
          seconds,
          meta: written,
          voice,
        } = await scripts.write(project, change, { agent: true }).catch(withAdvice)
        return {
          file: SCRIPT_FILE,
          beats: beats.length,
          seconds,
          target: written.target,
          voice,
          next: "The user can read and edit it in the Script panel. Ask them to review it before voicing, then call script_voice.",
        }
      },
    }),
    tool({
      name: "script_voice",
      title: "Voice the narration script",
      description:
        "Reads the script aloud into one sound file of the project's library, with the time of every word. Only beats that changed are read again, and the file keeps its path, so a clip of it stays in place. Cut the picture to the start and end of each beat; moved lists the beats that begin elsewhere than before. place tells how to put the narration into the film when it isn't there yet. A local voice's first reading downloads its model.",
      example: { projectId: "teaser" },
      input: {
        projectId: projectIdField,
        quality: z.enum(["draft", "final"]).optional().describe("A draft is quicker or cheaper. Defaults to final."),
      },
      async run({ projectId, quality }, { signal, progress }) {
        const project = requireProject(projects, projectId).id
        // With 3 of 12 beats done this reports 0.25 and "Voiced 3 of 12 beats".
        const onProgress = (done: number, total: number) => progress(done / total, `Voiced ${done} of ${total} beats`)
        // Whoever joined a reading that another began can't cancel it, and still goes at once.
        const voiced = await untilAborted(scripts.voice(project, { quality, signal, onProgress }), signal)
        const { duration, timing, read, approximated, keptExisting } = voiced
        // Read after the voicing, not before, so that the scene and the placement belong to the
        // narration that was just made.
        const { meta, narration } = await scripts.read(project)
        // The sign tells the direction, so the size is what counts: a beat that moved by -0.2 s is
        // listed, one that moved by 0.03 s is not. Only the index is passed on.
        const moved = voiced.beats.filter(({ moved }) => Math.abs(moved) >= MOVED_S).map(({ index }) => index)
        // Without a narration in the script's state it counts as not placed, and the answer then
        // says how to place it.
        const placed = narration?.placed ?? false
        return {
          libraryPath: NARRATION,
          transcript: NARRATION_WORDS,
          ...(keptExisting && { keptExisting }),
          ...{ duration, timing, read },
          beats: voiced.beats.map(({ index, start, end }) => ({ index, start, end })),
          ...(moved.length > 0 && { moved }),
          ...(approximated.length > 0 && { approximated }),
          placed,
          ...(!placed && { place: placeSentence(meta.scene) }),
        }
      },
    }),
  ]
}

/** What a film that doesn't compile has for scenes nobody knows. */
async function requireScene({ projects, worker }: Uses, projectId: string, id: string, signal: AbortSignal) {
  // Returning here lets the id pass unchecked, so a script can be written while the film is still
  // broken.
  if (!(await projects.compile(projectId)).ok) return
  // The compile above comes first because the scenes asked for here are those of a film that
  // compiles.
  const { scenes } = await worker.ask("context", { projectId }, signal)
  if (scenes.some((scene) => scene.id === id)) return
  // Scenes without an id are dropped, since they can't be named in a script. If none is left the
  // string is empty, and the advice is to build the scene or leave it out.
  const ids = scenes.flatMap((scene) => scene.id ?? []).join(", ")
  const advice = ids ? `Pass one of these: ${ids}.` : "Build it first, or leave scene out."
  throw new Failure("not-found", `There is no scene "${id}".`, { advice })
}

/** The user may still enter the key of a service. */
function unlessUnavailable(error: unknown): void {
  // Returning turns the failure into a success for the caller, so the script is written although
  // its voice can't speak yet. Other errors, such as a voice that doesn't exist, go on and stop
  // the write.
  if (!(error instanceof Failure) || error.code !== "unavailable") throw error
}

/**
 * Leaves out what says nothing: empty notes, and estimated when the time is a measured one. The
 * check of start is against undefined because the first beat may begin at 0, which has to be
 * shown; end comes along with it.
 */
function shownBeat({ index, text, notes, state, seconds, estimated, start, end }: ScriptState["beats"][number]) {
  return {
    ...{ index, text, state, seconds },
    ...(notes.length > 0 && { notes }),
    ...(estimated && { estimated }),
    ...(start !== undefined && { start, end }),
  }
}

/**
 * The sound and the captions get the same start, or the words would run beside the voice. With the
 * scene "main" the sentence ends in "in the scene main", without one in "in the scene".
 */
const placeSentence = (scene?: string) =>
  `<audio src="${NARRATION}" start={0} />, and <captions src="${NARRATION_WORDS}" start={0} /> if the video shows captions, in the scene${scene ? ` ${scene}` : ""}`

/** A mistake in what the agent wrote. */
function withAdvice(error: unknown): never {
  // Only invalid input without advice of its own is reworded; everything else is thrown as it
  // came. Since this never returns, the caller can take the result of the write apart without
  // checking it.
  if (!(error instanceof Failure) || error.code !== "invalid-input" || failureData(error).advice) throw error
  throw invalidInput(error.message, { advice: "Fix the front matter, or pass its fields as arguments instead." })
}
