import { z } from "zod"
import { writes } from "../../calls/named-files"
import { tool } from "../../calls/tool"
import { workspaceBrief } from "../../workspaces/workspace-brief"
import type { ProjectToolUses } from "./tools"

export const open = (
  { projects, skillsOf }: Pick<ProjectToolUses, "projects" | "skillsOf">,
  showProject: (project: string) => void,
) =>
  tool({
    name: "open",
    title: "Open or create a project",
    description:
      "Opens a folder as a project and gives its id, which the other tools take as projectId. A folder that does not exist is made and gets a starter index.tsx: this is how you create a project, in the workspace's folder (see projects) unless the user names a place.",
    input: {
      dir: writes(z.string().min(1).describe("The project folder, as an absolute path.")),
      show: z
        .boolean()
        .optional()
        .describe("true: also brings up the project in the editor window, for the user to see."),
    },
    async run({ dir, show }) {
      const project = await projects.open(dir)
      projects.watch(project.id)
      if (show) showProject(project.id)
      const [plan, skills] = await Promise.all([projects.plan(project.id), skillsOf(project.dir)])
      const warning = [projects.cloudSyncWarning(project.dir), show && noDisplay()].filter(Boolean).join(" ")
      return {
        id: project.id,
        name: project.name,
        dir: project.dir,
        workspace: workspaceBrief(projects.workspaceOf(project.id)),
        ...(plan && { plan }),
        ...(skills && { skills }),
        ...(show && { show }),
        ...(warning && { warning }),
      }
    },
  })

/** Apps that an agent started may have none, as over ssh: their window ends as it opens. */
function noDisplay(): string | undefined {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform !== "linux" || DISPLAY || WAYLAND_DISPLAY) return
  return "Pelmor has no display here, so no window opens. Tell the user, and use capture to see the video."
}
