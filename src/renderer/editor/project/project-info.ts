import type { Main } from "./main"

/** A project as the main process lists it. */
export interface ProjectInfo {
  id: string
  name: string
  /** The project's folder. */
  dir: string
  /** Whether the folder can be reached. */
  available?: boolean
  /** Milliseconds since 1970. */
  openedAt?: number
  summary?: { width: number; height: number; fps: number; duration: number }
  /** The frame that the editor last showed, as a data address. */
  poster?: string
}

export async function listProjects({ invoke }: Main): Promise<ProjectInfo[]> {
  return (await invoke<{ projects: ProjectInfo[] }>("project:list")).projects
}
