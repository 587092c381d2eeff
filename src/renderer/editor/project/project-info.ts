import type { Answered } from "../../../main/ipc/channels"
import type { Main } from "./main"

/** A project as the main process lists it. */
export type ProjectInfo = Answered<"project:list">["projects"][number]

export async function listProjects({ invoke }: Main): Promise<ProjectInfo[]> {
  return (await invoke("project:list")).projects
}
