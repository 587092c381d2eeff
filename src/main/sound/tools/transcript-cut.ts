import { readFile } from "node:fs/promises"
import { isDeepStrictEqual } from "node:util"
import { z } from "zod"
import { Failure, invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import type { Edit } from "../../../shared/source/edits"
import { FPS } from "../../../shared/time"
import { projectIdField } from "../../calls/fields"
import { reads } from "../../calls/named-files"
import { tool } from "../../calls/tool"
import { resolveEntry } from "../../compiler/compile"
import { type CutClipFacts, readCutClip } from "../../edit/read-source"
import { localMedia, type MediaPlaces } from "../../library/media-file"
import { probe } from "../../media/probe"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import {
  cutSeconds,
  fillers,
  keptRuns,
  laterBy,
  type NumberedWord,
  pauses,
  plainRange,
  planCut,
  type Removal,
  rangeNotes,
  retakes,
  type TimeRange,
  type WordRun,
  wordsOf,
} from "../cut-by-words"
import { changedMeanwhile, isNamed, sceneSound } from "../scene-sound"

const LEFT_BEHIND =
  "The clips in leftBehind stay at their times, so they play over other words than before. Add moveBy to start and end of each that belongs to what is said."
const NO_AIR =
  "Pauses went out whole, so sentences follow each other without a breath. To leave air, end the ranges of keep in the source some 0.3 s later where a sentence ends."

/** As long, in seconds, a silence is heard as a pause between sentences. */
const PAUSE = 0.5

const wordNumber = z.number().int().nonnegative()
const wordRange = z.tuple([wordNumber, wordNumber]).describe("[from, to] word numbers, inclusive.")

type Uses = MediaPlaces & { projects: Projects; worker: Worker }

export const transcriptCut = ({ projects, sources, worker }: Uses) =>
  tool({
    name: "transcript_cut",
    title: "Cut a recording by its words",
    description:
      "Cuts a <video> or <audio> by what is said in it. Call it with the clip alone first: it lists the numbered words, marks those that are cut already with x, and proposes fillers, long pauses and retakes to take out. Then pass keep or remove as word ranges, fillers or pausesOver. Cuts land on the edges of words, and sound and picture stay together; it is one undo step.",
    example: { projectId: "teaser", clip: "talk", remove: [[3, 5]], fillers: true },
    input: {
      projectId: projectIdField,
      clip: z.string().min(1).describe("The clip's id as the source writes it, or its address (file:id)."),
      transcript: reads(
        z
          .string()
          .optional()
          .describe("The library path of the transcript JSON. Defaults to that of captions that follow the clip."),
      ),
      keep: z.array(wordRange).optional().describe("Play exactly these runs of words, in this order."),
      remove: z.array(wordRange).optional().describe("Take these words out, with the silence around them."),
      fillers: z.boolean().optional().describe("true takes out um, uh and their like."),
      pausesOver: z
        .number()
        .positive()
        .optional()
        .describe("Takes out silences that are longer than this, in seconds, and leaves nothing of them."),
      dryRun: z.boolean().optional().describe("true plans the cut without writing it."),
    },
    async run(
      { projectId, clip, transcript, keep, remove, fillers: cutFillers, pausesOver, dryRun },
      { signal, mayRead },
    ) {
      const { id: project, dir } = requireProject(projects, projectId)
      const address = clip.includes(":") ? clip : `${await resolveEntry(dir)}:${clip}`
      const facts = await readCutClip(dir, address)
      if ("error" in facts) {
        throw new Failure(
          "not-found",
          `No element "${clip}" can be read in the source (${facts.error}). Pass the id of a <video> or <audio> as it is written.`,
        )
      }
      if (facts.tag !== "video" && facts.tag !== "audio") {
        throw invalidInput(
          `"${clip}" is a <${facts.tag}>. Pass the id of the <video> or <audio> that plays the recording.`,
        )
      }
      const path = transcript ?? facts.captions
      if (!path) {
        throw invalidInput(
          `Pass transcript: the library path of a word-timed transcript of ${facts.src ?? "the clip's file"} (media_transcribe writes one), or put <captions follow="${clip}" src="..."> beside the clip.`,
        )
      }
      const said = await localMedia({ projects, sources }, { path, projectId: project })
      await mayRead?.([said])
      const words = await readWords(said, path)
      for (const [from, to] of [...(keep ?? []), ...(remove ?? [])]) {
        if (from <= to && to < words.length) continue
        throw invalidInput(
          `Word range [${from}, ${to}] is outside the ${words.length} words of ${path}, or ends before it starts. Call without edits to list the numbered words.`,
        )
      }

      const current = facts.keep ?? [await playedRange(facts, words)]
      const about = { clip: address, transcript: path }
      if (!keep && !remove && !cutFillers && pausesOver === undefined)
        return { ...about, ...listing(facts, words, current) }
      if (facts.problem) {
        throw invalidInput(
          `The cut of "${clip}" cannot be edited in place: ${facts.problem}. Fix its keep list in the source and call again.`,
        )
      }

      const order = { projectId: project, id: address }
      const around = await worker.ask("clip-surroundings", order, signal).catch(() => signal.throwIfAborted())
      // A clip without one place in the film has nothing beside it.
      const { fps, start, speed, beside, synced } = around ?? { fps: FPS, start: 0, speed: 1, beside: [], synced: [] }
      const asked = { keep, remove, fillers: cutFillers, pausesOver }
      const { ranges, removed } = planCut(words, current, asked, speed / fps)
      if (ranges.length === 0) throw invalidInput("That cut keeps nothing. Keep at least one word range.")
      // What stays where it is while the words under it move.
      const stayed = beside
        .filter((clip) => clip.start > start)
        .map((clip) => ({
          clip: clip.source,
          start: round(clip.start),
          moveBy: round(laterBy(current, ranges, (clip.start - start) * speed) / speed),
        }))
        .filter(({ moveBy }) => Math.abs(moveBy) >= 1 / fps)
      const changesNothing = isDeepStrictEqual(ranges, current)
      const notes = [
        ...(changesNothing ? ["Nothing of that is in the clip, so it stays as it is."] : []),
        ...(stayed.length > 0 ? [LEFT_BEHIND] : []),
        ...(removed.some((part) => takesPause(part, words)) ? [NO_AIR] : []),
      ]
      const plan = {
        ...about,
        written: !dryRun && !changesNothing,
        before: { ranges: current, seconds: cutSeconds(current) },
        after: { ranges, seconds: cutSeconds(ranges) },
        removed,
        kept: keptRuns(words, ranges),
        ...(stayed.length > 0 && { leftBehind: stayed }),
        ...(notes.length > 0 && { notes }),
      }
      if (!plan.written) return plan
      // Nothing can be lined up with a cut clip by its sound, so it stays where it lies.
      const apart = synced.map(({ source, start }): Edit => ({ kind: "set", source, props: { syncTo: null, start } }))
      const cut: Edit = { kind: "keep", source: address, keep: ranges, notes: rangeNotes(words, ranges) }
      // People are asked about files in between, and cut on.
      if (!isDeepStrictEqual(await readCutClip(projects.get(project).dir, address), facts)) throw changedMeanwhile(clip)
      const { skipped } = await projects.edit(project, [...apart, cut], { label: "Cut by words", agent: true })
      if (skipped.length > 0) {
        throw new Failure(
          "failed",
          `The cut could not be written (${skipped.join("; ")}). Fix the clip in the source and call again.`,
        )
      }
      return { ...plan, next: "Run check, then capture or listen across a few joins." }

      /** What a clip plays that has no cut yet. */
      async function playedRange(
        { scene, src, ...trim }: CutClipFacts,
        said: readonly NumberedWord[],
      ): Promise<TimeRange> {
        const unlessCanceled = () => signal.throwIfAborted()
        const onTimeline = scene
          ? await sceneSound(worker, project, scene, signal).then(
              ({ clips }) => clips.find((part) => isNamed(part, clip)),
              unlessCanceled,
            )
          : undefined
        const file = src
          ? await localMedia({ projects, sources }, { path: src, projectId: project })
              .then((file) => probe(file, signal))
              .catch(unlessCanceled)
          : undefined
        const length = file?.duration || (onTimeline ? 0 : Math.max(...said.map(({ end }) => end)))
        const range = plainRange(trim, length, onTimeline ?? undefined)
        if (range) return range
        throw invalidInput(
          `Where "${clip}" stops in its file cannot be read. Give it a literal sourceOut or end, or a keep list, and call again.`,
        )
      }
    },
  })

/** Words take the silence around them along, and that may have been the pause between two sentences. */
function takesPause({ start, end, from, to }: Removal, words: readonly NumberedWord[]): boolean {
  if (from === undefined || to === undefined) return true
  return end - start - (words[to]!.end - words[from]!.start) > PAUSE
}

async function readWords(file: string, path: string): Promise<NumberedWord[]> {
  let transcript: unknown
  try {
    transcript = JSON.parse(await readFile(file, "utf8"))
  } catch {
    throw invalidInput(
      `${path} is not a transcript JSON file. Pass the .json media_transcribe wrote for this recording.`,
    )
  }
  const words = wordsOf(transcript)
  if (words.length > 0) return words
  throw invalidInput(
    `${path} has no timed words. Run media_transcribe on the recording again, which times every word by default.`,
  )
}

function listing({ keep }: CutClipFacts, words: readonly NumberedWord[], ranges: readonly TimeRange[]) {
  const kept: WordRun[] = keptRuns(words, ranges)
  const isKept = new Set(kept.flatMap(([from, to]) => words.slice(from, to + 1)))
  const line = (word: NumberedWord) =>
    `${isKept.has(word) ? " " : "x"}${word.i} ${word.text} ${round(word.start, 2)}-${round(word.end, 2)}`
  return {
    cut: keep ? "keep" : "plain clip",
    seconds: cutSeconds(ranges),
    kept,
    proposals: {
      fillers: fillers(words, ranges),
      pausesOver05: pauses(words, ranges, 0.5),
      retakes: retakes(words, ranges),
    },
    words: words.map(line).join("\n"),
    next: "Pass keep or remove as word ranges, fillers: true and pausesOver to cut. Read retakes in context first: repetition can be emphasis.",
  }
}
