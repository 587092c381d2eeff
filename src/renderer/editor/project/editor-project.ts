import { type Accessor, createRoot, createSignal, getOwner, type Owner, onCleanup } from "solid-js"
import { createSourceEdits, type SourceEdits } from "./edits/source-edits"
import { createLibraries, type Libraries } from "./library/libraries"
import type { Main } from "./main"
import { type Build, createBuild, type OpenMount } from "./picture/build"
import { completePicture } from "./picture/complete-picture"
import { createPicture, type Picture } from "./picture/picture"
import { reportProject } from "./picture/summary"
import { createPlayback, type Playback } from "./playback/playback"
import { createPlayhead, type Playhead } from "./playback/playhead"
import type { ProjectInfo } from "./project-info"
import { createSelection, type Selection } from "./selection/selection"
import { createTools, type Tools } from "./selection/tools"
import { createWorkplace, type Workplace } from "./selection/workplace"
import type { CanvasApi } from "./view/canvas-api"
import { createTimelineLink, type TimelineLink } from "./view/timeline-link"
import { createViewState, type ViewState } from "./view/view-state"

/** By then the first pictures have loaded, so that the poster shows something. */
const REPORT_AFTER_MS = 3000

/**
 * The project that the editor has open: all that panels, commands and gestures read of it and drive it by. A panel that
 * keeps more than that has a store of its own, made by `perProject` where it has to outlive the panel.
 */
export interface EditorProject {
  id: string
  /** Calls and events of the main process. */
  main: Main
  info: Accessor<ProjectInfo | null>
  playhead: Playhead
  playback: Playback
  picture: Picture
  build: Build
  selection: Selection
  workplace: Workplace
  tools: Tools
  view: ViewState
  timeline: TimelineLink
  libraries: Libraries
  edits: SourceEdits
  /** What the Program monitor offers while it is shown. */
  canvas: Accessor<CanvasApi | null>
  setCanvas(canvas: CanvasApi | null): void
  /** What is made under it ends with the project. */
  owner: Owner | null
  /** Opens the project. Until then nothing is asked of the main process. */
  load(): Promise<void>
  /** Tells the list of projects what it shows of this one. */
  report(): void
  dispose(): void
}

/** The playhead starts at `time`. */
export function createEditorProject(id: string, main: Main, openMount: OpenMount, time = 0): EditorProject {
  return createRoot((end) => create(id, main, openMount, time, end))
}

function create(id: string, main: Main, openMount: OpenMount, time: number, end: () => void): EditorProject {
  const [info, setInfo] = createSignal<ProjectInfo | null>(null)
  const [canvas, setCanvas] = createSignal<CanvasApi | null>(null)
  const playhead = createPlayhead(() => picture.tellChanges(), time)
  const picture = createPicture(playhead)
  const selection = createSelection(picture)
  const workplace = createWorkplace()
  const tools = createTools()
  const libraries = createLibraries(id, main, selection, workplace)
  const view = createViewState(id, main, picture)
  const timeline = createTimelineLink(id, main, view)
  const playback = createPlayback({ playhead, picture, view, timeline })
  const build = createBuild({ id, main, openMount, playhead, picture, view })
  const edits = createSourceEdits({ id, main, picture, selection, view, timeline, build })
  const { refreshUndo } = edits
  const { remount, refreshMedia } = build
  let hasEnded = false
  let reporting: ReturnType<typeof setTimeout> | undefined

  build.onMounted((_mount, now) => {
    timeline.lanes.memory.mounted()
    const standing = (source: string | undefined) => (source && picture.node(source) ? source : undefined)
    if (edits.isCaughtUp()) selection.follow((source) => standing(now(source)))
    // What the person's own edit has selected is named as in its build, which may be the next one.
    else void edits.caughtUp().then(() => selection.follow((source) => standing(source) ?? standing(now(source))))
    playback.resumeOn()
  })

  async function readInfo(): Promise<void> {
    const found = await main.invoke("project:info", id).catch(() => null)
    if (!hasEnded) setInfo(found)
  }

  /** Whoever leaves the project meanwhile hears no more of it, so every wait is followed by a look. */
  async function load(): Promise<void> {
    const isOurs = (project: string) => project === id
    stops.push(
      main.on("project:changed", (project) => {
        if (!isOurs(project)) return
        void remount().then(reportSoon)
        void refreshUndo()
      }),
      main.on("project:assets-changed", (project) => {
        if (!isOurs(project)) return
        // Sorting the library is a step of history, too.
        void refreshUndo()
        refreshMedia()
        void libraries.own.load()
      }),
      main.on("project:asset-library-changed", () => {
        refreshMedia()
        libraries.loadOthers()
      }),
      main.on("project:list-changed", () => void readInfo()),
    )

    void readInfo()
    // One after the other on their way, and answered while the window draws the project's page.
    const watching = main.invoke("project:watch", id)
    const mounting = remount()
    await watching
    if (hasEnded) return
    libraries.loadAll()
    await mounting
    if (hasEnded) return
    void refreshUndo()
    reportSoon()
  }

  const report = () => void reportProject(main, { id, playhead, picture })

  /** A window that is closed has no time left to report what changed. */
  function reportSoon(): void {
    clearTimeout(reporting)
    if (!hasEnded) reporting = setTimeout(reportComplete, REPORT_AFTER_MS)
  }

  /** On another page no monitor has loaded the pictures. */
  async function reportComplete(): Promise<void> {
    const [mount, scene] = [picture.mount(), picture.scene()]
    if (mount && scene) await completePicture(mount, scene, playhead.time)
    if (!hasEnded) report()
  }

  const stops: (() => void)[] = []
  onCleanup(() => {
    hasEnded = true
    clearTimeout(reporting)
    playback.pause()
    build.end()
    for (const stop of stops) stop()
  })

  return {
    id,
    main,
    owner: getOwner(),
    info,
    canvas,
    setCanvas: (shown) => void setCanvas(shown),
    playhead,
    playback,
    picture,
    build,
    selection,
    workplace,
    tools,
    view,
    timeline,
    libraries,
    edits,
    load,
    report,
    dispose: end,
  }
}
