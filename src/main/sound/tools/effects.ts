import { basename, join } from "node:path"
import { z } from "zod"
import { Failure } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { optionalProjectId, outputSoundField } from "../../calls/fields"
import { outputFile } from "../../calls/output"
import { tool } from "../../calls/tool"
import { madeFiles } from "../../files/project/made-files"
import { ownFolder } from "../../files/project/own-files"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import { DEFAULT_PEAK_DB, getSound, listSounds, renderSound } from "../effects/bank"
import { CATALOG } from "../effects/catalog/catalog"
import type { SoundMeasurement } from "../effects/measure"
import { encodeWav } from "../effects/wav"

const KINDS = [...new Set(CATALOG.flatMap(({ kinds }) => kinds))].sort().join(", ")

/** What a clip needs to know to put a sound's hit on a moment of the picture. */
const facts = ({ duration, onset, peak, end, attack, lufs, centroid }: SoundMeasurement) => ({
  durationS: round(duration),
  onsetS: round(onset, 4),
  peakS: round(peak, 4),
  endS: round(end),
  attackMs: round(attack, 1),
  lufs: round(lufs, 1),
  centroidHz: Math.round(centroid),
})

export const sfxList = tool({
  name: "sfx_list",
  title: "List the sound effects",
  description: `Lists the built-in sound effects that sfx_render makes, with how long each is, when it hits (peakS) and how loud it is. Kinds: ${KINDS}.`,
  example: { kind: "whoosh" },
  input: {
    kind: z.string().optional().describe('Only this kind: "whoosh", or "whoosh.soft" for a part of it.'),
    query: z.string().optional().describe("Only sounds whose id, kinds or notes hold this text."),
    limit: z.number().int().positive().optional().describe("The most sounds to list. Defaults to 20."),
  },
  readOnly: true,
  async run({ kind, query, limit = 20 }, { signal }) {
    const matching = listSounds({ kind, query })
    const sounds = []
    for (const { id, kinds, notes } of matching.slice(0, limit)) {
      // Each is made to be measured, which takes some 25 ms: other work goes on between them.
      await new Promise(setImmediate)
      signal.throwIfAborted()
      sounds.push({ id, kind: kinds[0], kinds, notes, ...facts(renderSound(id).measurement) })
    }
    if (sounds.length > 0) return { sounds, total: matching.length }
    throw new Failure("not-found", `No sound matches. Try a broader query, or one of these kinds: ${KINDS}.`)
  },
})

export const sfxRender = (projects: Projects) =>
  tool({
    name: "sfx_render",
    title: "Make a sound effect",
    description:
      "Makes a built-in sound effect as a WAV file. With projectId it lands in the project's library, and libraryPath is what an <audio src> plays. Start the clip at the moment of the picture less peakS (or onsetS), so that the hit falls on it.",
    example: { projectId: "teaser", id: "whoosh_fast/crisp" },
    input: {
      id: z.string().min(1).describe('Which one, from sfx_list: "category/member".'),
      projectId: optionalProjectId,
      output: outputSoundField,
      seed: z.number().int().nonnegative().optional().describe("Another seed gives another take of the same sound."),
      peakDb: z
        .number()
        .min(-60)
        .max(0)
        .optional()
        .describe(`How loud its peak is, in dBFS. Defaults to ${DEFAULT_PEAK_DB}.`),
    },
    async run({ id, projectId, output, seed, peakDb }) {
      const sound = getSound(id)
      if (!sound) {
        throw new Failure("not-found", `There is no sound "${id}". Find one with sfx_list; the kinds are ${KINDS}.`)
      }
      const project = projectId ? requireProject(projects, projectId) : undefined
      const rendered = renderSound(id, { seed, peakDb })
      // Clips go on playing other takes that were made before.
      const take = rendered.seed === sound.seed ? "" : `-take${rendered.seed}`
      const level = peakDb === undefined || peakDb === DEFAULT_PEAK_DB ? "" : `-peak${peakDb}`
      const name = `${id.replace("/", "-")}${take}${level}.wav`
      const wanted = project
        ? join(await ownFolder(project.dir, "assets/sfx"), name)
        : await outputFile(output, "sfx", "wav")
      const path = await (await madeFiles(project?.dir)).save(wanted, encodeWav(rendered.audio))
      if (project) projects.emit("assets", project.id)
      return {
        id,
        path,
        libraryPath: project ? `sfx/${basename(path)}` : null,
        seed: rendered.seed,
        peakDb: round(rendered.measurement.peakDb, 1),
        ...facts(rendered.measurement),
        warnings: rendered.audit,
      }
    },
  })
