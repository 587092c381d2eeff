import { readFile } from "node:fs/promises"
import { Failure } from "../../../shared/failure"
import { ownFile } from "../../files/project/own-files"
import type { Projects } from "../projects"
import { fileInfo, listProjectFiles } from "../source/listing"

/** A project's files as the Code panel lists, opens and saves them. */
export function fileHandlers({ projects }: { projects: Projects }) {
  /** Where a file is that a page names by its path in the project. */
  const locate = async (project: string, path: string) => ownFile(projects.get(project).dir, path)

  return {
    "project:files": (project: string) => listProjectFiles(projects.get(project).dir),
    "project:file-info": async (project: string, path: string) => fileInfo(await locate(project, path)),
    "project:read-file": async (project: string, path: string) => readFile(await locate(project, path), "utf8"),
    "project:write-file": (project: string, path: string, text: string, expected?: string | null) =>
      asConflict(() => projects.writeText(project, path, text, { expect: expected ?? undefined })),
  }
}

/** A save that met somebody else's is an answer, not a failure: the panel offers to overwrite or to take theirs. */
export async function asConflict<T>(save: () => Promise<T>): Promise<T | { conflict: string }> {
  try {
    return await save()
  } catch (error) {
    if (error instanceof Failure && error.code === "conflict") return { conflict: error.message }
    throw error
  }
}
