import { Failure } from "../../shared/failure"
import type { ProjectRecord } from "../registry/registry"
import type { Projects } from "./projects"

export function requireProject(projects: Pick<Projects, "get">, id: string | undefined): ProjectRecord {
  if (!id) {
    throw new Failure("no-project", "Pass projectId; use projects to list the known projects and their ids.")
  }
  try {
    return projects.get(id)
  } catch {
    throw new Failure(
      "not-found",
      `No project "${id}" is registered. Use projects to list them, or open to add its folder.`,
    )
  }
}
