import { z } from "zod"
import { Failure, invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { stageText } from "../../../shared/speech/stages"
import { cleanGlossary, type Glossary, mergeGlossaries, withoutTerms } from "../../../shared/text/glossary"
import { mediaFile, windowEnd, windowStart } from "../../calls/fields"
import { writes } from "../../calls/named-files"
import { outputFile, saveOutput } from "../../calls/output"
import { clampedWindow } from "../../calls/times"
import { tool } from "../../calls/tool"
import { type MediaPlaces, openAudio } from "../../library/media-file"
import { speakerSummary } from "../../model-process/words/speakers"
import { requireProject } from "../../projects/known-project"
import { readProjectGlossary, updateProjectGlossary } from "../project-glossary"
import type { TimedTranscript, Transcriber } from "../transcriber"
import { speechOptions } from "./speech-options"
import { transcriptWarnings } from "./warnings"

const CORRECTIONS_SHOWN = 20

type Uses = MediaPlaces & { transcriber: Pick<Transcriber, "transcribe" | "hasModels"> }

export const mediaTranscribe = ({ transcriber, ...places }: Uses) =>
  tool({
    name: "media_transcribe",
    title: "Turn speech into timed words",
    description:
      'Writes what is said in a recording as JSON, with the time of every word in the file. English is timed to a few hundredths of a second; with language, any of 99 others is read too. Put the file into the project\'s assets and show it with <captions follow="clip" src="…">, or cut the recording by its words. The first call downloads the speech models.',
    example: { projectId: "teaser", path: "talk.mp4", language: "en" },
    input: {
      ...mediaFile,
      start: windowStart,
      end: windowEnd,
      output: writes(
        z
          .string()
          .optional()
          .describe(
            "Where the transcript goes: a JSON file or a folder, as an absolute path. Defaults to a temporary file.",
          ),
      ),
      language: z
        .string()
        .optional()
        .describe('The language that is spoken, such as "de", or "auto" to detect it. Defaults to English.'),
      model: z
        .enum(["base", "small"])
        .optional()
        .describe("The model for all languages: small hears better and takes three times as long. Defaults to base."),
      speakers: z
        .union([z.literal("auto"), z.number().int().min(2)])
        .optional()
        .describe('Names who says each word (A, B, …): how many people speak, or "auto".'),
      glossary: z
        .record(z.string(), z.array(z.string()).nullable())
        .optional()
        .describe(
          'Names and terms as they should be written, each with what may be heard instead: { "Pardus": ["Harvest"] }. A project keeps them for its next recordings; null removes one.',
        ),
    },
    async run({ output, glossary: given, ...asked }, { signal, progress, reviewPass = false }) {
      const options = speechOptions(asked)
      if (reviewPass && !(await transcriber.hasModels(options))) {
        throw new Failure(
          "unavailable",
          "The speech models are not installed, and a review does not download them. List speech in notChecked.",
        )
      }
      const { file, duration } = await openAudio(places, asked, signal)
      const [start, end] = clampedWindow(asked, duration)
      const project = asked.projectId === undefined ? undefined : requireProject(places.projects, asked.projectId).dir
      const glossary = await glossaryOf(given, project, reviewPass)
      const transcript = await transcriber.transcribe(file, {
        ...options,
        ...{ start, end, glossary, signal, offline: reviewPass },
        tell: (report) => progress(report.total ? report.done! / report.total : 0, stageText(report)),
      })
      const written = transcriptFile(transcript, options.speakers !== undefined)
      const path = await saveOutput(await outputFile(output, "transcript", "json"), JSON.stringify(written, null, 2))
      return { path, ...answerOf(written, transcript) }
    },
  })

/** The terms of the call, with those that the project has kept. */
async function glossaryOf(
  given: Record<string, string[] | null> = {},
  project: string | undefined,
  isReview: boolean,
): Promise<Glossary> {
  const removed = Object.keys(given).filter((term) => given[term] === null)
  const added = Object.entries(given).filter(([, heard]) => heard !== null)
  const terms = cleanGlossary(Object.fromEntries(added))
  if (added.length > 0 && Object.keys(terms).length === 0) {
    throw invalidInput(
      'glossary has no usable term. Pass each term as it should be written, with a list of what may be heard instead, such as { "Pardus": ["Harvest"] }.',
    )
  }
  if (!project) {
    if (removed.length === 0) return terms
    throw invalidInput("A term set to null leaves a project's glossary, so pass projectId with it.")
  }
  if (!isReview && Object.keys(given).length > 0) await updateProjectGlossary(project, terms, removed)
  return mergeGlossaries(withoutTerms(await readProjectGlossary(project), removed), terms)
}

/** What is written, in the order in which people read it. */
function transcriptFile(transcript: TimedTranscript, hasSpeakers: boolean) {
  const { segments, quality, language, corrections, unheard, sounds, longWords } = transcript
  return {
    language,
    timing: quality === "estimated" ? "estimated" : "aligned",
    speakers: hasSpeakers ? speakerSummary(segments) : undefined,
    ...{ corrections, unheard, sounds, longWords, segments },
  }
}

function answerOf(written: ReturnType<typeof transcriptFile>, transcript: TimedTranscript) {
  const { segments, language, timing, speakers, corrections = [] } = written
  const warnings = transcriptWarnings(transcript)
  const more = corrections.length - CORRECTIONS_SHOWN
  return {
    segments: segments.length,
    words: segments.reduce((sum, { words }) => sum + words.length, 0),
    ...{ language, timing, speakers },
    ...(corrections.length > 0 && {
      corrections: corrections
        .slice(0, CORRECTIONS_SHOWN)
        .map(({ heard, term, start }) => ({ heard, term, at: round(start, 2) })),
    }),
    ...(more > 0 && { moreCorrections: more }),
    ...(warnings.length > 0 && { warnings }),
  }
}
