import { z } from "zod"
import { outputFolderField, projectIdField, separateField, timeField } from "../../calls/fields"
import { outputFolder, refuseSheetsWithSeparate, requireAbsolute, saveImages } from "../../calls/output"
import { readTime } from "../../calls/times"
import { tool } from "../../calls/tool"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"

export const capture = ({ projects, worker }: { projects: Projects; worker: Worker }) =>
  tool({
    name: "capture",
    title: "Look at frames",
    description:
      'Shows you frames of a scene exactly as an export would draw them, on contact sheets labelled with their times. Use it after every change that can be seen, at the moments it touches: the start, middle and end of an animation, both sides of a cut. Example: { "projectId": "...", "id": "main", "times": [0, 1.5, "45f", -0.1] }. When no picture comes along, read the files at the paths in the answer.',
    example: { projectId: "teaser", id: "main", times: [0, 1.5, -0.1] },
    input: {
      projectId: projectIdField,
      id: z.string().min(1).describe("The scene's id, from context."),
      times: z
        .array(timeField)
        .optional()
        .describe(
          'Times from the start of the scene (of its work area, if it has one): seconds, "10ms", "45f" (frames at 30 per second whatever the scene\'s rate: 1.5 s) or "MM:SS"; a negative one counts back from the end. Defaults to the first frame.',
        ),
      separate: separateField,
      perSheet: z
        .number()
        .min(1)
        .max(12)
        .optional()
        .describe("How many frames go on one contact sheet, 1 to 12: fewer are larger."),
      output: outputFolderField,
    },
    readOnly: true,
    async run({ projectId, id, times, separate, perSheet, output }, { signal }) {
      const project = requireProject(projects, projectId).id
      refuseSheetsWithSeparate(separate, perSheet)
      if (output) requireAbsolute(output)
      const seconds = times?.map((time, i) => readTime(`times[${i}]`, time) ?? 0)
      await projects.ensureCompiles(project)
      const order = { projectId: project, id, times: seconds, separate, perSheet }
      const { images } = await worker.ask("capture", order, signal)
      return saveImages(await outputFolder(output, "capture"), images)
    },
  })
