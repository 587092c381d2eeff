import { z } from "zod"
import { tool } from "../../tool"
import { optionalProjectId } from "../fields"
import { requireProject } from "../known-project"

/**
 * Positions count anew with each run of the app, which an agent may not notice. With this added, one that it kept from
 * an earlier run lies before all that this run knows.
 */
const RUN = Date.now()

export const userEdits = tool({
  name: "user_edits",
  title: "See what others changed",
  description:
    'Tells what the user, or another program, changed in a project since you last looked, as patches. Call it without since when you start, keep the seq of the answer, and pass that as since before you edit a file again: build on the user\'s changes and never write over them. source says who made a change: "editor" is the user in Pelmor\'s window, "external" a text editor, "yours" is you, "agent" another agent, "mixed" several of them. A change without a patch was too long to show: read that file again. With complete: false the record does not reach back to your last look, as after a restart of Pelmor: read all that you mean to edit again.',
  input: {
    projectId: optionalProjectId,
    since: z.number().optional().describe("The seq of an earlier answer. Without it you get just the current seq."),
  },
  readOnly: true,
  async run({ projectId, since }, { app, runKey }) {
    const project = requireProject(app, projectId).id
    // A build compares the files on disk with what it last read, so changes that no event told of are found too.
    await app.projects.compile(project).catch(() => {})
    const position = since === undefined ? undefined : since - RUN
    const { seq, ...seen } = app.projects.userEditsSince(project, position, { viewer: runKey })
    return { seq: RUN + seq, ...seen }
  },
})
