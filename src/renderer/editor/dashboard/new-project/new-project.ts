import { createSignal } from "solid-js"
import { srcFileName } from "../../../../shared/media/src-name"
import type { Topic } from "../../../../shared/research/run"
import { bridge } from "../../../host/bridge"
import { importFiles } from "../../actions/library/import-files"
import { showPanel } from "../../layout/shell"
import { openProject } from "../../project/open-project"
import { project } from "../../project/route"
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

/** A topic of the workspace's research that becomes a film. */
interface TopicStart {
  workspace: string
  run: string
  topic: Topic
  /** Hears of the project, which is not opened. */
  done(project: { projectId: string; name: string }): void
}

/** What a new project starts with, nothing where it starts from scratch. */
export interface ProjectStart {
  files: readonly string[]
  match?: FootageMatch
  topic?: TopicStart
}

/** The dialog is open, with what the project is to begin with. */
export const [newProjectAsked, setNewProjectAsked] = createSignal<ProjectStart | null>(null)
export const askNewProject = () => setNewProjectAsked({ files: [] })
export const newProjectFromTopic = (topic: TopicStart) => setNewProjectAsked({ files: [], topic })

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

/** Makes a project of a topic, with its brief. What is chosen for it says nothing about the next one. */
export async function startTopic(
  { workspace, run, topic, done }: TopicStart,
  name: string,
  { w: width, h: height, rate, parent }: NewProjectDefaults,
): Promise<void> {
  const setup = { name, width, height, parent, ...(rate !== "footage" && { fps: rate }) }
  const project = await bridge.invoke("research:start-project", workspace, run, topic.id, setup)
  setNewProjectAsked(null)
  done(project)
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
