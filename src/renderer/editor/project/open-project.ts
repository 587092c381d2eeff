import { batch, createEffect, on, runWithOwner } from "solid-js"
import { bridge } from "../../host/bridge"
import { BrowserMedia } from "../../host/media/browser-media"
import { hasLittleMemory } from "../../host/media/kept-at-hand"
import { Mount } from "../../host/mount"
import { canTakeKeyboard } from "../../host/realm"
import { hasCard } from "../../host/shaders/processor-grades"
import { forgetSound } from "../../host/sound/scene/scene-sound"
import { attempt, notify, notifyUntilSeen } from "../ui/toast"
import { createEditorProject } from "./editor-project"
import type { OpenMount } from "./picture/build"
import { project, route, setProject, setRoute } from "./route"

const OPEN_TO_KEYS =
  "With this version of your browser films can hear what you type. Open only those that you trust, and update Pelmor."

/** By then a film that was opened is on show, and whoever looks for something has found it. */
const QUIET_MS = 5000

// For developer tools and tests of the whole window.
Object.assign(globalThis, { __pelmorEditor: { project } })

/** Lets go of the open project, as when it was deleted. */
export function closeProject(): void {
  leave()
  setProject(null)
  if (route().name === "project") setRoute({ name: "projects" })
}

export async function openProject(id: string): Promise<void> {
  await attempt(() => enterProject(id), "Could not open the project")
}

/** The open project ends, and with it all that was kept of its files. */
function leave(): void {
  if (!project()) return
  project()!.dispose()
  forgetSound()
  freeMemorySoon()
}

/** Of all that was on show the browser keeps pictures. To let go of them takes a moment that whoever is at work needs. */
function freeMemorySoon(): void {
  clearTimeout(freeing)
  freeing = setTimeout(() => bridge.invoke("app:free-memory").catch(() => {}), QUIET_MS)
}

let freeing: ReturnType<typeof setTimeout> | undefined

/** Without a graphics card the browser keeps each frame that was drawn from a player, until they take half a gigabyte. */
async function freeMemoryAtRest(): Promise<void> {
  if (hasLittleMemory || !(await hasCard())) freeMemorySoon()
}

/** Opens a project at a time of its film. Where that fails the window is left without one. */
export async function enterProject(id: string, time = 0): Promise<void> {
  const last = project()
  if (last?.id === id) {
    setRoute({ name: "project", id })
    return
  }
  last?.report()
  leave()
  const openMount: OpenMount = (inspect, onChange) =>
    new Mount({ projectId: id, openMedia: (...ends) => new BrowserMedia(...ends), inspect, onChange, onStopped })
  const onStopped = (why: string) => {
    next.build.stopped(why)
    const isHere = () => project() === next
    const go = () => void next.build.remount()
    notifyUntilSeen(`"${next.info()?.name ?? id}" is paused. ${why}`, { label: "Run Again", isHere, go })
  }
  const next = createEditorProject(id, bridge, openMount, time)
  runWithOwner(next.owner, () => createEffect(on(next.playhead.calm, freeMemoryAtRest, { defer: true })))
  // What it asks for is on its way while the window draws its page.
  const loading = next.load()
  batch(() => {
    setProject(next)
    setRoute({ name: "project", id })
  })
  try {
    await loading
  } catch (error) {
    if (project() === next) closeProject()
    throw error
  }
  if (canTakeKeyboard && project() === next) notify(OPEN_TO_KEYS, "error")
}
