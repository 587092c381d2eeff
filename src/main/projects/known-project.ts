/*
 * Looks a project up by its id and turns whatever the lookup throws into one not-found failure
 * that tells the next step.
 */
import { Failure } from "../../shared/failure"
import type { ProjectRecord } from "../registry/registry"
import type { Projects } from "./projects"

export function requireProject(projects: Pick<Projects, "get">, id: string): ProjectRecord {
  try {
    return projects.get(id)
  } catch {
    throw new Failure(
      "not-found",
      `No project "${id}" is registered. Use projects to list them, or open to add its folder.`,
    )
  }
}
