import { createSignal } from "solid-js"
import { createSourceEdits } from "./edits/source-edits"
import type { Main } from "./main"
import { createBuild, type OpenMount } from "./picture/build"
import { createPicture } from "./picture/picture"
import { reportProject } from "./picture/summary"
import { createPlayback } from "./playback/playback"
import { createPlayhead } from "./playback/playhead"
import { listProjects, type ProjectInfo } from "./project-info"
import { createSelection } from "./selection/selection"
import { createTools } from "./selection/tools"
import type { CanvasApi } from "./view/canvas-api"
import { createTimelineLink } from "./view/timeline-link"
import { createViewState } from "./view/view-state"

type ProjectEvent =
  "project:changed" | "project:assets-changed" | "project:asset-library-changed" | "project:list-changed"

/** By then the first pictures have loaded, so that the poster shows something. */
const REPORT_AFTER_MS = 3000

/**
 * The project that the editor has open: everything that panels read of it and drive it by, under one name. Each concern
 * is a module beside this one.
 */
export type EditorProject = ReturnType<typeof createEditorProject>

/** Asks nothing of the main process until it is told to load. */
export function createEditorProject(id: string, main: Main, openMount: OpenMount) {
  const [info, setInfo] = createSignal<ProjectInfo | null>(null)
  const [canvas, setCanvas] = createSignal<CanvasApi | null>(null)
  const playhead = createPlayhead()
  const picture = createPicture(playhead)
  const selection = createSelection(picture)
  const tools = createTools()
  const view = createViewState(id, main, picture)
  const timeline = createTimelineLink(id, main, view)
  const playback = createPlayback({ playhead, picture, view, timeline })
  const build = createBuild({ id, main, openMount, playhead, picture, selection, tools, playback, view, timeline })
  const edits = createSourceEdits({ id, main, playhead, picture, selection, view, timeline, build })
  const { refreshUndo } = edits
  const { remount, refreshMedia } = build
  const disposers: (() => void)[] = []
  let hasEnded = false
  let reporting: ReturnType<typeof setTimeout> | undefined

  async function readInfo(): Promise<void> {
    const projects = await listProjects(main).catch(() => undefined)
    if (projects && !hasEnded) setInfo(projects.find((project) => project.id === id) ?? null)
  }

  /** Opens the project. Whoever leaves it meanwhile hears no more of it, so every wait is followed by a look. */
  async function load(): Promise<void> {
    const on = (event: ProjectEvent, react: () => void) => {
      const stop = main.on(event, (project?: string) => {
        if (project === undefined || project === id) react()
      })
      disposers.push(stop)
    }
    on("project:changed", () => {
      void remount().then(reportSoon)
      void refreshUndo()
    })
    on("project:assets-changed", () => {
      // Sorting the library is a step of history, too.
      void refreshUndo()
      refreshMedia()
    })
    on("project:asset-library-changed", refreshMedia)
    on("project:list-changed", () => void readInfo())

    void readInfo()
    await main.invoke("project:watch", id)
    if (hasEnded) return
    await remount()
    if (hasEnded) return
    void refreshUndo()
    reportSoon()
  }

  const report = () => void reportProject(main, { id, ...playhead, ...picture })

  /** A window that is closed has no time left to report what changed. */
  function reportSoon(): void {
    clearTimeout(reporting)
    if (!hasEnded) reporting = setTimeout(report, REPORT_AFTER_MS)
  }

  function dispose(): void {
    hasEnded = true
    clearTimeout(reporting)
    playback.pause()
    build.end()
    for (const end of disposers.splice(0)) end()
  }

  // What the modules say only to each other stays in here.
  const { moveTo, setPlaying, ...clock } = playhead
  const { setMount, ...shown } = picture
  const { keepSelected, ...selected } = selection
  const { keepPicked, ...picked } = tools
  const { expectView, receiveView, savedWith, ...viewState } = view
  const { laneOf, ...lanes } = timeline
  const { resumeOn, ...player } = playback
  const { end, ...built } = build
  return {
    id,
    info,
    canvas,
    setCanvas,
    ...clock,
    ...shown,
    ...selected,
    ...picked,
    ...viewState,
    ...lanes,
    ...player,
    ...built,
    ...edits,
    load,
    report,
    dispose,
  }
}
