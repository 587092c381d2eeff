import { type Accessor, batch, createSignal } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { InspectControl } from "../../../../shared/source/inspect-control"
import { loadNamedFonts } from "../../../fonts/load"
import type { CompileInfo } from "../../../host/mount"
import type { RemoteHost } from "../../../host/remote-host"
import { errText, notify, setToast } from "../../ui/toast"
import type { Main } from "../main"
import type { Playhead } from "../playback/playhead"
import type { createViewState, ProjectView } from "../view/view-state"
import { completePicture } from "./complete-picture"
import type { createPicture, PreviewMount } from "./picture"
import { successorsOf } from "./successors"

/** What the main process says of the newest build. After a failed one, all but the error is of the last good one. */
export interface ProjectBuild extends CompileInfo {
  number: number
  /** What has changed in the code of the build that was asked for last. */
  codeChange?: { start: number; end: number; text: string }
  controls?: InspectControl[]
  files?: string[]
  view?: ProjectView
}

/** Makes a mount that starts with these values of `@inspect` constants and tells of every change. */
export type OpenMount = (inspect: Record<string, unknown>, onChange: () => void) => PreviewMount

interface BuildParts {
  id: string
  main: Main
  openMount: OpenMount
  playhead: Playhead
  picture: ReturnType<typeof createPicture>
  view: ReturnType<typeof createViewState>
}

/** `now` leads from an address in the last build to where its element is, if anywhere. `number` counts builds. */
type MountReaction = (mount: PreviewMount, now: (source: string) => string | undefined, number: number) => void

/** The newest build of the project, and how it came on show. */
export interface Build {
  /** Why the source doesn't compile as it is now. */
  compileError: Accessor<string | null>
  /** What the newest build failed with as it ran. */
  renderError: Accessor<string | null>
  /** The constants of the source that the inspector can change. */
  controls: Accessor<readonly InspectControl[]>
  /**
   * Builds, runs and shows the project as its source is now. Only the last of several calls shows its result, and all of
   * them wait for that.
   */
  remount(): Promise<void>
  /** Runs whenever another build comes on show, before anything is drawn of it; gives the operation that stops it. */
  onMounted(react: MountReaction): () => void
  /** Notes that the composition stopped by itself, or was stopped. What it has drawn stays on show. */
  stopped(why: string): void
  /** For whoever shows the project beside the Program monitor. */
  openMount: OpenMount
}

export function createBuild({ id, main, openMount, playhead, picture, view }: BuildParts) {
  const [compileError, setCompileError] = createSignal<string | null>(null)
  const [renderError, setRenderError] = createSignal<string | null>(null)
  const [controls, setControls] = createSignal<readonly InspectControl[]>([])
  const reactions = new Set<MountReaction>()
  /** Who waits for a build, and for which. */
  const waiting = new Map<() => void, number>()
  let shown = 0
  let newest = 0
  /** The newest mount: on show, or about to be. */
  let latest: PreviewMount | undefined
  /** The newest build that came. Of the next one's code only the difference is sent. */
  let held: ProjectBuild | undefined
  let hasEnded = false
  let running: Promise<void> | undefined

  async function remount(): Promise<void> {
    running = mountNewest()
    let awaited: typeof running
    do {
      awaited = running
      await awaited
    } while (awaited !== running)
  }

  async function mountNewest(): Promise<void> {
    if (hasEnded) return
    const turn = ++newest
    const isCurrent = () => !hasEnded && turn === newest
    view.expectView()
    const last = held
    const answer = await main.invoke("project:compile", id, last?.number).catch((error) => {
      if (isCurrent()) setCompileError(errText(error))
    })
    if (!isCurrent()) return
    if (!answer) return arrive()
    const build = withCode(answer, last)
    held = build
    setCompileError(build.ok ? null : (build.error ?? "Compile failed"))
    if (build.code === undefined) return arrive(build.number)

    const next = openMount(inspectValues(picture.mount()?.host, build.controls), playhead.bump)
    // One that is not on show by now never will be: its code may run without end.
    if (latest !== picture.mount()) latest?.destroy()
    latest = next
    // What follows the clock comes up as it is now, not as it was at 0.
    next.host.setTime(playhead.time())
    loadNamedFonts(build.code)
    try {
      await next.run(build)
      const last = picture.mount()
      if (last) next.media.follow(last.media, last.world.root, next.world.root)
      const scene = sceneOnShow(next)
      if (scene) await completePicture(next, scene, playhead.time, !last)
    } catch (error) {
      next.destroy()
      if (!isCurrent()) return
      arrive(build.number)
      setRenderError(errText(error))
      notify(`Project failed to render: ${errText(error)}`, "error")
      main.invoke("app:log", "error", `[render] ${errText(error)}`, "editor").catch(() => {})
      return
    }
    if (isCurrent()) show(next, build)
    else next.destroy()
  }

  /** The scene that is on show already, where the new build still has it. */
  function sceneOnShow({ world }: PreviewMount): SceneNode | undefined {
    const scenes = world.scenes()
    return scenes.find(({ id }) => id === picture.sceneId()) ?? world.activeScene() ?? scenes[0]
  }

  function show(next: PreviewMount, build: ProjectBuild): void {
    const { world } = next
    const last = picture.mount()
    next.media.takeOver()
    const now = last ? successorsOf(last.world, world) : (source: string) => source
    last?.destroy()
    // The mistake is mended: nobody should go looking for it.
    if (renderError()) setToast(null)
    batch(() => {
      setRenderError(null)
      setControls(build.controls ?? [])
      view.receiveView(build.view)
      for (const scene of world.scenes()) applyActive(scene, view.elements())
      picture.setMount(next)
      picture.setSceneId(sceneOnShow(next)?.id ?? null)
      for (const react of reactions) react(next, now, build.number)
    })
    playhead.bump()
    arrive(build.number)
  }

  /** Without a number nobody knows whether another build comes, and nobody waits on. */
  function arrive(number?: number): void {
    shown = Math.max(shown, number ?? 0)
    for (const [go, wanted] of waiting) {
      if (number !== undefined && wanted > number) continue
      waiting.delete(go)
      go()
    }
  }

  return {
    compileError,
    renderError,
    controls,
    openMount,
    remount,
    stopped: (why: string) => void setRenderError(why),
    /** Resolves once the build of that number, or a later one, is on show or can't be. */
    reached: async (number: number) => {
      if (number > shown && !hasEnded) await new Promise<void>((go) => waiting.set(go, number))
    },
    onMounted(react: MountReaction): () => void {
      reactions.add(react)
      return () => reactions.delete(react)
    },
    /** Files were replaced, moved or removed: what shows them reads them again. */
    refreshMedia(): void {
      for (const mount of new Set([picture.mount(), latest])) mount?.media.refreshFiles().catch(() => {})
    },
    end(): void {
      hasEnded = true
      arrive()
      for (const mount of new Set([picture.mount(), latest])) mount?.destroy()
    },
  }
}

function withCode(build: ProjectBuild, { code = "" }: Partial<ProjectBuild> = {}): ProjectBuild {
  const { codeChange: change } = build
  return change ? { ...build, code: code.slice(0, change.start) + change.text + code.slice(change.end) } : build
}

/** The editor's choice of the active scene wins over the source's. */
function applyActive(scene: SceneNode, view: ProjectView): void {
  const active = view[scene.source ?? ""]?.active
  if (active == null) return
  if (active) scene.props.active = true
  else delete scene.props.active
}

/** What the person has set goes on, except where the source says something else than it did. */
function inspectValues(before: RemoteHost | undefined, controls: readonly InspectControl[] = []) {
  const values = new Map(Array.from(before?.inspect ?? [], ([key, [value]]) => [key, value()]))
  for (const { key, value } of controls) {
    if (!values.has(key) || before?.inspectDefaults.get(key) !== value) values.set(key, value)
  }
  return Object.fromEntries(values)
}
