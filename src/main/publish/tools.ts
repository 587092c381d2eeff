/*
 * Offers agents one tool, which fills in the YouTube form of a scene. A call passes its checks
 * first, then its fields are merged into the scene's draft, listeners are told, and the merged
 * draft is judged together with its schedule. Problems found at that last stage are returned as
 * data and don't undo the merge, so an agent can mend them with another call.
 */
import { z } from "zod"
import { Failure, invalidInput } from "../../shared/failure"
import { checkYouTubeDraft } from "../../shared/publish/checks"
import { creditProblems } from "../../shared/publish/credits"
import { effectiveDraft } from "../../shared/publish/schedule"
import { projectIdField } from "../calls/fields"
import { type Tool, tool } from "../calls/tool"
import { ifUnreadable } from "../files/if-missing"
import type { AssetLibrary } from "../library/asset-library"
import { requireProject } from "../projects/known-project"
import type { Projects } from "../projects/projects"
import type { Worker } from "../windows/worker"
import { creditsOf } from "./credits"
import { videoPlan } from "./dates/dates"
import { mergeYouTubeDraft } from "./drafts"
import type { Publishing } from "./publishing"

interface Uses {
  projects: Projects
  assets: AssetLibrary
  worker: Worker
  publishing: Publishing
}

/** Agents fill in the form; whether, when and to whom a video goes out is the person's choice. */
export const publishTools = ({ projects, assets, worker, publishing }: Uses): Tool[] => [
  tool({
    name: "publish_draft",
    title: "Fill in a video's YouTube text",
    description:
      "Writes the title, description, tags and category of a scene's YouTube form, for the user to review on the Export page. It publishes nothing. problems tells what YouTube would refuse; mend those and call again.",
    example: { projectId: "teaser", scene: "main", title: "Doors open", tags: ["bakery", "opening"] },
    input: {
      projectId: projectIdField,
      scene: z.string().min(1).describe("The scene's id."),
      title: z.string().optional().describe("At most 100 characters."),
      description: z.string().optional().describe("At most 5,000 bytes. The first two lines show without a click."),
      tags: z.array(z.string()).optional().describe("At most 500 characters in all."),
      categoryId: z.string().optional().describe("A YouTube category's number, such as 22 for People & Blogs."),
    },
    // The rest pattern gathers the form's fields, so patch holds what the agent passed besides the
    // project and the scene.
    async run({ projectId, scene, ...patch }, { signal }) {
      const { id, dir } = requireProject(projects, projectId)
      // Scene ids can be checked only in a project that compiles. In one that doesn't, the id is
      // taken as given, so text can still be filled in while the code is broken.
      if ((await projects.compile(id)).ok) {
        const { scenes } = await worker.ask("context", { projectId: id }, signal)
        const ids = scenes.map((one) => one.id)
        // An empty list skips the check too, as the error would have no id to suggest.
        if (ids.length > 0 && !ids.includes(scene)) {
          throw new Failure("not-found", `There is no scene "${scene}". Pass one of these as scene: ${ids.join(", ")}.`)
        }
      }
      const { categoryId } = patch
      // Digits alone pass: "22" does, while "22a" and an empty string are refused. This stands
      // before the merge, so a refused call leaves the draft as it was.
      if (categoryId !== undefined && !/^\d+$/.test(categoryId)) {
        throw invalidInput(
          `categoryId "${categoryId}" is not a YouTube category id. Pass its number, such as 22 for People & Blogs or 27 for Education.`,
        )
      }
      const draft = await mergeYouTubeDraft(dir, scene, patch)
      // Told after the merge has finished, so that a listener who reads the draft then finds the
      // new text.
      publishing.emit("draft", id, scene)
      const { plan, publishTime } = await videoPlan(publishing.dates, id, scene)
      const effective = effectiveDraft(draft, plan, publishTime)
      // A project that doesn't compile shows no files that could ask for credits.
      const credits = await creditsOf({ assets, worker }, id, scene, signal).catch(ifUnreadable([]))
      // Limits are checked on the effective draft, which takes the schedule into account, but
      // credits are looked for in the description as it was merged.
      const problems = [...checkYouTubeDraft(effective, Date.now()), ...creditProblems(draft.description, credits)]
      return {
        draft,
        schedule: effective.visibility === "scheduled" ? { publishAt: effective.publishAt } : "now",
        problems: problems.map(({ field, message }) => ({ field, message })),
      }
    },
  }),
]
