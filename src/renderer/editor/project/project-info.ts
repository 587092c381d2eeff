import type { Answered } from "../../../main/ipc/channels"
import type { Main } from "./main"

/** What the open project is called, and where it lies. */
export type ProjectInfo = Answered<"project:info">

/** A project as the main process lists it. */
export type ListedProject = Answered<"project:list">["projects"][number]

export async function listProjects({ invoke }: Main): Promise<ListedProject[]> {
  return (await invoke("project:list")).projects
}
