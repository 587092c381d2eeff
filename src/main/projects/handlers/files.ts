import { readFile } from "node:fs/promises"
import { resolve } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { insideRoot } from "../../files/paths"
import type { Projects } from "../projects"
import { fileInfo, listProjectFiles } from "../source/listing"

/** A project's files as the Code panel lists, opens and saves them. */
export function fileHandlers({ projects }: { projects: Projects }) {
  /** Where a file is that a page names by its path in the project. */
  const locate = async (project: string, path: string): Promise<string> => {
    const { dir } = projects.get(project)
    const file = resolve(dir, path)
    if (await insideRoot(dir, file)) return file
    throw invalidInput("Path leaves the project")
  }

  return {
    "project:files": (project: string) => listProjectFiles(projects.get(project).dir),
    "project:file-info": async (project: string, path: string) => fileInfo(await locate(project, path)),
    "project:read-file": async (project: string, path: string) => readFile(await locate(project, path), "utf8"),
    "project:write-file": async (project: string, path: string, text: string, expected?: string | null) => {
      await locate(project, path)
      return asConflict(() => projects.writeText(project, path, text, { expect: expected ?? undefined }))
    },
  }
}

/** A save that met somebody else's is an answer, not a failure: the panel offers to overwrite or to take theirs. */
async function asConflict<T>(save: () => Promise<T>): Promise<T | { conflict: string }> {
  try {
    return await save()
  } catch (error) {
    if (error instanceof Failure && error.code === "conflict") return { conflict: error.message }
    throw error
  }
}
