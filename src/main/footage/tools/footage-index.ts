import { z } from "zod"
import { Failure } from "../../../shared/failure"
import { projectIdField } from "../../calls/fields"
import { reads } from "../../calls/named-files"
import { tool } from "../../calls/tool"
import { requireProject } from "../../projects/known-project"
import type { Embedder } from "../embedder"
import { type FootagePlaces, goneFootage, libraryFootage, namedFootage, otherLibraries } from "../footage-files"
import { indexFootage } from "../index-footage"
import type { IndexKeeper } from "../index-keeper"
import { DEFAULT_EVERY_S, MAX_EVERY_S, MIN_EVERY_S } from "../sample-plan"
import { footageDir } from "../sidecar"

interface Uses extends FootagePlaces {
  frameModels: Embedder
  indexKeeper: Pick<IndexKeeper, "giveWay" | "noteChange">
}

export const footageIndex = ({ frameModels, indexKeeper, ...places }: Uses) =>
  tool({
    name: "footage_index",
    title: "Prepare footage for search",
    description:
      "Looks at the videos and images of a project's library, so that footage_search finds moments in them by what they show. Call it once before you search, and new files join by themselves a little later; call it again when footage_search names files under stale or notIndexed. Only new and changed files take time. An hour of video takes some minutes. The first call downloads a model.",
    example: { projectId: "teaser" },
    input: {
      projectId: projectIdField,
      paths: reads(
        z
          .array(z.string().min(1))
          .optional()
          .describe("Only these files, written as for media_probe. Defaults to the whole library."),
      ),
      every: z
        .number()
        .min(MIN_EVERY_S)
        .max(MAX_EVERY_S)
        .optional()
        .describe(
          `Seconds between the frames that are looked at, from ${MIN_EVERY_S} to ${MAX_EVERY_S}: fewer find shorter moments. Defaults to ${DEFAULT_EVERY_S}.`,
        ),
    },
    async run({ projectId, paths, every }, { signal, progress, mayRead }) {
      const project = requireProject(places.projects, projectId)
      const files = paths ? await namedFootage(places, project, paths) : await libraryFootage(places, project)
      if (files.length === 0) {
        throw new Failure(
          "not-found",
          "This project has no video or images in its library. Add some with media_download or pass paths.",
        )
      }
      await mayRead?.(files.map(({ abs }) => abs))
      const dir = await footageDir(project.dir)
      const tell = (done: number, src: string) => progress(done, `Looking at ${src}`)
      await indexKeeper.giveWay(project.id)
      const report = await indexFootage({
        ...{ dir, files, every, signal, tell },
        isGone: paths ? undefined : await goneFootage(places, project),
        embedder: frameModels,
        // What came meanwhile joins, and what is left where the agent has stopped waiting.
      }).finally(() => indexKeeper.noteChange(project.id))
      const others = paths ? [] : await otherLibraries(places, project)
      const leftOut = `Not looked at: ${others.join(" and ")}. Pass what the film may use of them as paths; the workspace tool's assets action lists the files.`
      return { ...report, sidecar: dir, ...(others.length > 0 && { leftOut }) }
    },
  })
