import { z } from "zod"
import { projectIdField } from "../../calls/fields"
import { tool } from "../../calls/tool"
import { requireProject } from "../known-project"
import type { Projects } from "../projects"

/**
 * Positions count anew with each run of the app, which an agent may not notice. With this added, one that it kept from
 * an earlier run lies before all that this run knows.
 */
const RUN = Date.now()

export const userEdits = (projects: Projects) =>
  tool({
    name: "user_edits",
    title: "See what others changed",
    description:
      'Tells what changed in a project since you last looked, as patches. Call it without since when you start, and with the last seq before you edit a file again: build on the user\'s changes and never write over them. source says who: "editor" is the user in Pelmor\'s window, "external" a text editor, "agent" another agent, "mixed" several. "yours" was written while you were at work: by you, or by a user in a text editor, so keep what you don\'t recognise. Where a patch is missing, or complete is false (as after a restart of Pelmor), read the files again.',
    example: { projectId: "teaser", since: 12 },
    input: {
      projectId: projectIdField,
      since: z.number().optional().describe("The seq of an earlier answer. Without it you get just the current seq."),
    },
    readOnly: true,
    async run({ projectId, since }, { runKey }) {
      const project = requireProject(projects, projectId).id
      // A build compares the files on disk with what it last read, so changes that no event told of are found too.
      await projects.compile(project).catch(() => {})
      const position = since === undefined ? undefined : since - RUN
      const { seq, ...seen } = projects.userEditsSince(project, position, { viewer: runKey })
      return { seq: RUN + seq, ...seen }
    },
  })
