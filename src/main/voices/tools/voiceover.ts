/*
 * Turns one text into a sound file and a transcript with the time of each word, in a project's
 * library or in an absolute folder. The request is checked from cheap to costly: length, voice,
 * words, folder, and only then is the text prepared and read. The engine that was chosen then
 * decides the speed, the rights and the advice in an error. For a file in the library the rights
 * are saved with the project, and the answer tells where the result differs from the wish.
 */
import { isAbsolute, join } from "node:path"
import { z } from "zod"
import { Failure, type FailureCode, invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { optionalProjectId } from "../../calls/fields"
import { writes } from "../../calls/named-files"
import { tool } from "../../calls/tool"
import { pathWithin } from "../../files/paths"
import { ownFolder } from "../../files/project/own-files"
import type { AssetLibrary } from "../../library/asset-library"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Engine } from "../engines/engine"
import { ANY_SPEED, speedOf, voiceName } from "../engines/engines"
import { hasWords, spokenText } from "../voiceover/script-text"
import { createVoiceover, MAX_SCRIPT_CHARS, type Speaker } from "../voiceover/voiceover"
import type { Voices } from "../voices"

interface Uses {
  projects: Pick<Projects, "get">
  assets: Pick<AssetLibrary, "setAssetRights">
  voices: Voices
  speaker: Speaker
}

export const voiceoverTool = ({ projects, assets, voices, speaker }: Uses) =>
  tool({
    name: "voiceover",
    title: "Read a text aloud",
    description:
      "Makes one sound file of a text, and a JSON file with the time of every word, which <captions src> shows. Use it for a single line or a short film; for a narration that people will revise, use script_write and script_voice, which read again only what changed. The same request gives the same file at once.",
    example: { projectId: "teaser", text: "Doors open on Friday." },
    input: {
      text: z.string().min(1).describe("What to say, as it should be written in captions. A blank line makes a pause."),
      voice: z.string().optional().describe('From voices, such as "kokoro:bm_george". Defaults to the user\'s choice.'),
      language: z.string().optional().describe('The language of the text, such as "de". Defaults to the voice\'s.'),
      speed: z
        .number()
        .min(ANY_SPEED[0])
        .max(ANY_SPEED[1])
        .optional()
        .describe("1 is normal, the default. Some voices can't be as slow or fast; the answer tells."),
      quality: z.enum(["draft", "final"]).optional().describe("A draft is quicker or cheaper. Defaults to final."),
      pronounce: z
        .record(z.string(), z.string())
        .optional()
        .describe('How to say single words: { "Kubernetes": "koo ber net ees" }.'),
      folder: writes(
        z.string().optional().describe("A folder of the project's library, or an absolute one. Defaults to voiceover."),
      ),
      projectId: optionalProjectId,
    },
    async run({ text, folder: given, projectId, ...asked }, { signal }) {
      // The length comes first, so an overlong text is refused before a voice is even looked up.
      if (text.length > MAX_SCRIPT_CHARS) {
        throw invalidInput(
          `The script is ${text.length} characters and the limit is ${MAX_SCRIPT_CHARS}. Split it and generate each part.`,
        )
      }
      const { speed: wanted = 1, quality = "final", pronounce = {}, voice: name, language } = asked
      const wish = { voice: name, language, quality, pronounce }
      // This round has no texts and its result is dropped. It makes a wrong voice or a missing key
      // show up before any complaint about the text or the folder.
      await voices.prepare({ ...wish, texts: [] })
      // The check runs on the text as it will be spoken, with the pronunciations put in. A text
      // such as " … " isn't empty but leaves nothing to say.
      if (!hasWords(spokenText(text, pronounce))) throw invalidInput("The script has no words to read. Pass some text.")
      const project = projectId ? requireProject(projects, projectId) : undefined
      const folder = await folderFor(project?.dir, given)
      // The second round has the text, and so learns which words the engine has to guess. Those
      // are kept apart from what goes to the speaker.
      const { approximated, ...read } = await voices.prepare({ ...wish, texts: [text] })
      const { engine, voice, model } = read
      // The engine may not manage the wanted speed: 1.5 with Gemini becomes 1. From here on the
      // real speed counts, and the wanted one only serves to write the note.
      const speed = speedOf(engine, wanted)
      const made = await createVoiceover(speaker, { ...read, text, speed, quality }, folder, { signal }).catch(
        (error) => {
          throw whyNot(error, engine)
        },
      )
      // Null without a project, and also when the file lies outside the project's assets, as it
      // can with an absolute folder.
      const pathInLibrary = (path: string) => (project ? libraryPath(project.dir, path) : null)
      const libraryFile = pathInLibrary(made.path)
      const rights = engine.rights(model)
      // Also done when the file was reused, so the rights are there even if an earlier call made
      // the sound. Files outside the library have no entry to set.
      if (project && libraryFile) await assets.setAssetRights(project.id, libraryFile, rights, { agent: true })
      // Either note can be missing; both are joined into one sentence after the other, and without
      // any the field is left out.
      const notes = [
        ...(approximated.length > 0 ? [guessedNote(engine, approximated.length)] : []),
        ...(speed === wanted ? [] : [`${engine.label} can't read at speed ${wanted}, so this is at ${speed}.`]),
      ]
      return {
        path: made.path,
        libraryPath: libraryFile,
        duration: round(made.duration),
        voice: voiceName(engine, voice),
        engine: engine.id,
        model,
        language: read.language,
        timing: made.timing,
        transcript: {
          path: made.transcript,
          libraryPath: pathInLibrary(made.transcript),
          words: made.segments.reduce((sum, { words }) => sum + words.length, 0),
        },
        speed,
        ...(approximated.length > 0 && { approximated }),
        ...(notes.length > 0 && { note: notes.join(" ") }),
        license: rights.license,
        attribution: rights.attribution,
        attributionRequired: rights.attributionRequired,
        reused: made.reused,
      }
    },
  })

async function folderFor(projectDir: string | undefined, folder = "voiceover"): Promise<string> {
  // An absolute folder wins even when a project is given.
  if (isAbsolute(folder)) return folder
  // A relative folder lies under the project's assets: without a wish, "voiceover" becomes
  // assets/voiceover.
  if (projectDir) return ownFolder(projectDir, join("assets", folder))
  throw new Failure("no-project", "Pass projectId to save into a project's library, or an absolute folder.")
}

const libraryPath = (projectDir: string, path: string): string | null =>
  pathWithin(join(projectDir, "assets"), path) ?? null

function whyNot(error: Error, { kind }: Engine): Error {
  // Keeps the code of a known failure, so a caller can still tell one kind from another; anything
  // else is plainly "failed".
  const code: FailureCode = error instanceof Failure ? error.code : "failed"
  // A cancellation goes through untouched, as it is no fault that needs advice.
  if (code === "canceled") return error
  const advice =
    kind === "local"
      ? "Try once more, or ask the user to import a recording instead."
      : "Or use a local engine, or ask the user to import a recording."
  // The message's own full stop is cut off first, so that the sentence doesn't end in two.
  return new Failure(code, `The voiceover could not be generated: ${error.message.replace(/\.$/, "")}.`, { advice })
}

/**
 * The count only chooses between singular and plural; the words themselves are in the answer's
 * approximated field.
 */
function guessedNote({ label }: Engine, count: number): string {
  const guess =
    count === 1
      ? "this word, so its pronunciation was guessed from the spelling"
      : "these words, so their pronunciations were guessed from the spelling"
  return `${label} does not know ${guess}. Check them with media_transcribe, and respell any that sound wrong with pronounce.`
}
