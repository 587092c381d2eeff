import { join } from "node:path"
import pLimit from "p-limit"
import { z } from "zod"
import { round } from "../../../shared/numbers"
import { timecode } from "../../../shared/time"
import { outputFolderField, projectIdField } from "../../calls/fields"
import { reads } from "../../calls/named-files"
import { INLINE_MAX_BYTES, INLINE_MAX_IMAGES, outputFolder, saveOutput } from "../../calls/output"
import { tool } from "../../calls/tool"
import { ifUnreadable } from "../../files/if-missing"
import { grabFrame } from "../../media/frames/grab-frame"
import { requireProject } from "../../projects/known-project"
import type { Embedder } from "../embedder"
import { type FootagePlaces, goneFootage, libraryFootage, namedFootage } from "../footage-files"
import { MAX_MOMENTS } from "../search/moments"
import { searchFootage, WEAK_SCORE } from "../search/search-footage"
import { footageDir } from "../sidecar"

const THUMBNAIL_WIDTH = 480
const DECODES_AT_ONCE = 4

export const footageSearch = ({ frameModels, ...places }: FootagePlaces & { frameModels: Embedder }) =>
  tool({
    name: "footage_search",
    title: "Find a shot by what it shows",
    description:
      "Finds the moments of a project's footage that a description fits, such as a woman pouring coffee, and shows you a picture of each. path is what a src plays; start and end are seconds of the file, for sourceIn and sourceOut. Look at the pictures: the best match may still be a wrong one. Needs footage_index first.",
    example: { projectId: "teaser", query: "a woman pouring coffee" },
    input: {
      projectId: projectIdField,
      query: z.string().trim().min(1).describe("What is to be seen, in a few plain English words."),
      limit: z
        .number()
        .int()
        .min(1)
        .max(MAX_MOMENTS)
        .optional()
        .describe(`How many moments, up to ${MAX_MOMENTS}. Defaults to ${INLINE_MAX_IMAGES}.`),
      paths: reads(z.array(z.string().min(1)).optional().describe("Searches only these files. Defaults to all.")),
      rerank: z
        .boolean()
        .optional()
        .describe("false: skips the closer look at the best moments, which is faster and finds less at the edges."),
      output: outputFolderField,
    },
    readOnly: true,
    async run({ projectId, query, limit = INLINE_MAX_IMAGES, paths, rerank = true, output }, { signal, mayRead }) {
      const project = requireProject(places.projects, projectId)
      const only = paths && new Set((await namedFootage(places, project, paths)).map(({ src }) => src))
      const folder = await outputFolder(output, "footage")
      const library = await libraryFootage(places, project)
      const known = new Map(library.map(({ src, abs }) => [src, abs]))
      const { hits, ...report } = await searchFootage({
        dir: await footageDir(project.dir),
        ...{ query, limit, only, rerank, library, signal },
        resolve: async (src) =>
          known.get(src) ?? places.sources.resolveSrc(project.id, src).catch(ifUnreadable(undefined)),
        isGone: await goneFootage(places, project),
        embedder: frameModels,
      })
      await mayRead?.(hits.map(({ abs }) => abs))
      const shown = await pLimit(DECODES_AT_ONCE).map(hits, async ({ src, abs, fps, score, ...times }, i) => {
        const label = timecode(times.time, fps)
        const png = await grabFrame(abs, times.time, { maxWidth: THUMBNAIL_WIDTH, signal })
        const path = await saveOutput(join(folder, `${i + 1}-${label}.png`), png)
        const row = {
          path: src,
          time: round(times.time),
          timecode: label,
          start: round(times.start),
          end: round(times.end),
          score: round(score),
          ...(score < WEAK_SCORE && { weak: true }),
          thumbnail: path,
        }
        return { row, image: { png, path } }
      })
      const isNothingClear = hits.length > 0 && hits.every(({ score }) => score < WEAK_SCORE)
      return {
        output: {
          query,
          results: shown.map(({ row }) => row),
          ...report,
          ...(isNothingClear && {
            note: "Nothing here clearly matches: every result scored like a chance likeness. Look at the thumbnails; if they are wrong, treat this as not found or try other words.",
          }),
        },
        images: shown
          .map(({ image }) => image)
          .filter(({ png }) => png.length <= INLINE_MAX_BYTES)
          .slice(0, INLINE_MAX_IMAGES),
      }
    },
  })
