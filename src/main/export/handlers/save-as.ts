/*
 * Asks for a place in the system's save dialog, starting in the project's exports folder, and
 * writes a frame or a report there. The two helpers pass a path or null from ask to save, while
 * the export dialog stops after ask and writes nothing.
 */
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { safeName } from "../../../shared/export/file-name"
import type { Dialogs } from "../../../shell/shell"
import { writeFileAtomic } from "../../files/writing/write-file"
import type { Projects } from "../../projects/projects"

/** What a person saves of a project, at a place that the system's dialog asks for. */
export function saveHandlers({ projects }: { projects: Projects }, dialogs: Pick<Dialogs, "save">) {
  const ask = async (project: string, title: string, name: string, extension: string): Promise<string | null> => {
    const folder = join(projects.get(project).dir, "exports")
    // A dialog opens elsewhere when its folder is not there yet.
    await mkdir(folder).catch(() => {})
    // Each part goes through safeName alone, and the dot between them is added afterwards.
    const path = join(folder, [name, extension].map(safeName).join("."))
    const filters = [{ name: extension.toUpperCase(), extensions: [extension] }]
    // No choice comes out as null, whether the dialog gave null or undefined.
    return (await dialogs.save({ title, path, filters })) ?? null
  }
  // With a null path nothing is written, and the null tells the caller that nothing was saved.
  const save = async (path: string | null, data: string | Uint8Array): Promise<string | null> => {
    if (path) await writeFileAtomic(path, data)
    return path
  }

  return {
    "project:export-dialog": (project: string, name: string, extension: string) =>
      ask(project, "Export", name || "export", extension),
    "project:save-frame": async (project: string, name: string, png: Uint8Array) =>
      save(await ask(project, "Save frame", `${name || "frame"}-frame`, "png"), png),
    "project:save-report": async (project: string, name: string, extension: string, text: string) =>
      save(await ask(project, "Export", name || "report", extension), text),
  }
}
