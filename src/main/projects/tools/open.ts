/*
 * Opens a folder as a project, has it watched, and answers with its id and state. The folder is
 * checked before anything touches it, and what the agent should pass on to the user is gathered
 * into one warning.
 */
import { homedir } from "node:os"
import { isAbsolute, relative } from "node:path"
import { z } from "zod"
import { invalidInput } from "../../../shared/failure"
import { writes } from "../../calls/named-files"
import { tool } from "../../calls/tool"
import { isBelow, realFolder } from "../../files/paths"
import { settingsDir, userDataDir } from "../../user-data"
import { workspaceBrief } from "../../workspaces/workspace-brief"
import type { ProjectToolUses } from "./uses"

export const open = (
  { projects, skillsOf }: Pick<ProjectToolUses, "projects" | "skillsOf">,
  showProject: (project: string) => void,
) =>
  tool({
    name: "open",
    title: "Open or create a project",
    description:
      "Opens a folder as a project and gives its id, which the other tools take as projectId. A folder that does not exist is made and gets a starter index.tsx: this is how you create a project, in the workspace's folder (see projects) unless the user names a place.",
    example: { dir: "/home/ana/films/teaser", show: true },
    input: {
      dir: writes(z.string().min(1).describe("The project folder, as an absolute path.")),
      show: z
        .boolean()
        .optional()
        .describe("true: also brings up the project in the editor window, for the user to see."),
    },
    async run({ dir, show }) {
      // This has to come first: opening makes a missing folder and puts a starter file there.
      await refuseSettings(dir)
      const project = await projects.open(dir)
      projects.watch(project.id)
      if (show) showProject(project.id)
      const [plan, skills] = await Promise.all([projects.plan(project.id), skillsOf(project.dir)])
      // Reasons that don't apply are filtered out. With none left the text is empty, and the
      // answer has no warning field.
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

/** Programs run and believe what lies beside their settings, and a project puts files there. */
async function refuseSettings(dir: string): Promise<void> {
  // Only an absolute path can be compared with the places below; another kind goes on to
  // projects.open.
  if (!isAbsolute(dir)) return
  // The results keep the order of the list, so the folder and the home come first and the settings
  // places after them.
  const [folder, home, ...settings] = await Promise.all([dir, homedir(), settingsDir(), userDataDir()].map(realFolder))
  // What counts is the first step below the home: /home/ana/.config/x gives ".config/x" and is
  // hidden, /home/ana/films gives "films" and is not.
  const isHidden = isBelow(home!, folder!) && relative(home!, folder!).startsWith(".")
  // The arguments of isBelow swap roles here: the folder may not lie in a settings place, nor may
  // the home lie in the folder, as it would for /home.
  if (!isHidden && !settings.some((place) => isBelow(place, folder!)) && !isBelow(folder!, home!)) return
  const what = isBelow(folder!, home!) ? "holds all that is the user's" : "is where programs keep their settings"
  throw invalidInput(
    `${dir} ${what}, so it can't be a project. Pass a folder of its own, such as one in the workspace.`,
  )
}

/** Apps that an agent started may have none, as over ssh: their window ends as it opens. */
function noDisplay(): string | undefined {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  // Either variable is enough for a window, and an empty one counts as unset. Systems other than
  // Linux get no warning.
  if (process.platform !== "linux" || DISPLAY || WAYLAND_DISPLAY) return
  return "Pelmor has no display here, so no window opens. Tell the user, and use capture to see the video."
}
