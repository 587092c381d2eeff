/*
 * Carries out what a person asks for a whole project, by calls over the bridge that run inside
 * `attempt`. None of these functions touches the list itself. Trashing first gathers two warnings,
 * then asks, and sends the deletion only after a yes. Opening a folder goes on to link its footage
 * once the project is open.
 */
import { heldVideos, scheduleLabel } from "../../../../shared/publish/schedule"
import { bridge } from "../../../host/bridge"
import { openProject } from "../../project/open-project"
import { project } from "../../project/route"
import { ask } from "../../ui/dialog/ask"
import { attempt, errText, notify } from "../../ui/toast"
import { linkOwnFootage } from "../new-project/own-footage"
import type { ProjectRow } from "../projects"

// What becomes of a project as a whole. The main process tells of each change, and the list is then read anew.

type Project = Pick<ProjectRow, "id" | "name" | "dir">

/** The system's name for where deleted files wait. */
export const BIN = bridge.platform === "win32" ? "Recycle Bin" : "Trash"

export async function renameProject({ id, name: old }: Project, typed: string): Promise<void> {
  const name = typed.trim()
  // An empty name or the old one ends here without a call or a notice; "Film " typed over "Film"
  // counts as unchanged, as it is trimmed first.
  if (!name || name === old) return
  await attempt(async () => {
    const renamed = await bridge.invoke("project:rename", id, name)
    const folder = renamed.folderRenamed ? "Its folder has the new name too." : (renamed.folderNote ?? "")
    // With neither a renamed folder nor a note, `folder` is empty, and the trim takes away the
    // space after the full stop.
    notify(`Renamed to ${renamed.name}. ${folder}`.trim())
  }, "Could not rename the project")
}

export const duplicateProject = ({ id }: Project) =>
  attempt(() => bridge.invoke("project:duplicate", id), "Could not duplicate the project")

export const revealProject = ({ dir }: Project) => attempt(() => bridge.invoke("app:open-path", dir))

/** Its folder stays. */
export const removeProject = ({ id }: Project) =>
  attempt(() => bridge.invoke("project:remove", id), "Could not remove the project")

export async function trashProject({ id, name, dir }: Project): Promise<void> {
  // A failed lookup turns into a sentence of its own instead of a rejection, so the question is
  // still asked and the person reads what couldn't be checked.
  const offline = await bridge.invoke("project:borrowers", id).then(
    (films) =>
      films.length > 0 ? ` Other projects play files of it, which go offline there: ${films.join(", ")}.` : "",
    (error) => ` Other projects may play files of it, which can't be read now. ${errText(error)}`,
  )
  // Both outcomes give an array of sentences, each with a leading space, so that they can be
  // joined straight onto the body below. No held videos give an empty array and add nothing.
  const stays = await bridge.invoke("publish:records", id).then(
    (records) =>
      heldVideos(records).map(
        ({ title, publishAt = "" }) =>
          ` "${title}" still goes public on YouTube on ${scheduleLabel(Date.parse(publishAt))}, unless you delete it there.`,
      ),
    (error) => [` A video of it may still go public on YouTube: what it published can't be read. ${errText(error)}`],
  )
  const isSure = await ask({
    title: `Move ${name} to the ${BIN}?`,
    body: `Its folder and everything in it goes to the ${BIN}, where it can be restored. Linked media stays where it is.${offline}${stays.join("")}`,
    list: [dir],
    confirm: `Move to ${BIN}`,
    danger: true,
  })
  if (isSure) await attempt(() => bridge.invoke("project:trash", id), "Could not delete the project")
}

/** Asks for a folder and opens it as a project, whatever is in it. */
export async function openFolder(): Promise<void> {
  await attempt(async () => {
    const chosen = await bridge.invoke("project:pick-folder")
    // Closing the picker without a choice is no failure, so it ends quietly.
    if (!chosen) return
    await openProject(chosen.id)
    const open = project()
    // Another project, or none, may be open after the wait; footage is linked only if the open one
    // is the one chosen.
    if (open?.id === chosen.id) await linkOwnFootage(open)
  })
}
