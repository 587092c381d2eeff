import { createSignal } from "solid-js"
import { srcFileName } from "../../../../shared/media/src-name"
import { bridge } from "../../../host/bridge"
import { importFiles } from "../../actions/library/import-files"
import { showPanel } from "../../layout/shell"
import { openProject, project } from "../../project/open-project"
import { type NewProjectDefaults, nearestRate, readDefaults } from "./formats"

// What leads to the dialog for a new project, and what comes of it.

const KEY = "pelmor:new-project"
/** Footage tells its size soon; whoever drops a thousand pictures shouldn't wait for the last. */
const PROBED_FILES = 8

/** The film that a new project takes its frame from. */
interface FootageMatch {
  w: number
  h: number
  fps?: number
  name: string
}

/** What a new project starts with, nothing where it starts from scratch. */
export interface Dropped {
  files: readonly string[]
  match?: FootageMatch
}

/** The dialog is open, with the files that were dropped for it. */
export const [newProjectAsked, setNewProjectAsked] = createSignal<Dropped | null>(null)
export const askNewProject = () => setNewProjectAsked({ files: [] })

/** Starts a project with these files, in the size of the first film among them. */
export async function newProjectFromFiles(files: readonly string[]): Promise<void> {
  if (files.length === 0) return
  const films = await bridge.invoke("media:films", [...files], PROBED_FILES).catch(() => [])
  setNewProjectAsked({ files, match: await firstFilm(films) })
}

async function firstFilm(files: readonly string[]): Promise<FootageMatch | undefined> {
  for (const file of files) {
    const probe = await bridge.invoke("media:probe", undefined, file).catch(() => undefined)
    const video = probe?.tracks.find(({ type }) => type === "video")
    const { width: w = probe?.width, height: h = probe?.height, fps = probe?.fps } = video ?? {}
    if (video && w && h) return { w, h, fps: nearestRate(fps), name: srcFileName(file) }
  }
  return undefined
}

export function rememberedDefaults(): NewProjectDefaults {
  try {
    return readDefaults(localStorage.getItem(KEY))
  } catch {
    return readDefaults(null)
  }
}

export function remember(defaults: NewProjectDefaults): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(defaults))
  } catch {
    // The next one starts with what it always did.
  }
}

/** Makes the project, opens it, and brings the dropped files into its library. */
export async function createProject(name: string, chosen: NewProjectDefaults, files: readonly string[]): Promise<void> {
  const { w: width, h: height, rate, parent, aspect } = chosen
  const fps = rate === "footage" ? undefined : rate
  const { id } = await bridge.invoke("project:create", name.trim() || "Untitled", { width, height, fps, parent })
  // A frame that fits some footage says nothing about the next project.
  if (aspect !== "footage") remember(chosen)
  setNewProjectAsked(null)
  await openProject(id)
  const open = project()
  if (open?.id !== id || files.length === 0) return
  showPanel("left", "assets")
  await importFiles(open, files)
}
