import { createSignal } from "solid-js"
import type { Answered } from "../../../../main/ipc/channels"
import { bridge } from "../../../host/bridge"
import { attempt, notify } from "../../ui/toast"

// The workspaces as the main process last listed them, whoever changed them, and the dialogs that set them up.

export type WorkspaceDetail = Answered<"workspace:get">

export type WorkspaceInfo = Answered<"workspace:list">[number]

const [list, setList] = createSignal<readonly WorkspaceInfo[]>([])
let isFollowed = false

/** A read that fails leaves what was there, so that nobody's workspaces vanish. */
export async function refreshWorkspaces(): Promise<void> {
  const next = await bridge.invoke("workspace:list").catch(() => undefined)
  if (next) setList(next)
}

/** All of them. Whoever asks first has them followed from then on. */
export function workspaces(): readonly WorkspaceInfo[] {
  if (!isFollowed) {
    isFollowed = true
    bridge.on("workspace:changed", refreshWorkspaces)
    // They say how many projects each has.
    bridge.on("project:list-changed", refreshWorkspaces)
    void refreshWorkspaces()
  }
  return list()
}

export const currentWorkspace = () => workspaces().find(({ active }) => active)

/** Where a project can go from its workspace. */
export function moveTargets(all: readonly WorkspaceInfo[], from: string | undefined): WorkspaceInfo[] {
  return all.filter(({ id }) => id !== from)
}

/** Those of one workspace; all, as long as none is known. */
export function inWorkspace<Row extends { workspace?: string }>(rows: readonly Row[], id: string | undefined): Row[] {
  return rows.filter(({ workspace }) => !id || !workspace || workspace === id)
}

async function change(failure: string, work: () => Promise<unknown>): Promise<boolean> {
  const isDone = await attempt(work, failure)
  if (isDone) await refreshWorkspaces()
  return isDone
}

export async function switchWorkspace(id: string): Promise<boolean> {
  if (currentWorkspace()?.id === id) return true
  return change("Could not switch workspace", () => bridge.invoke("workspace:switch", id))
}

/** Makes one and opens it. */
export function createWorkspace(name: string, icon: string): Promise<boolean> {
  return change("Could not create the workspace", () => bridge.invoke("workspace:create", name, icon))
}

export async function moveProject(project: { id: string; name: string }, to: WorkspaceInfo): Promise<void> {
  const move = () => bridge.invoke("workspace:move-project", project.id, to.id)
  if (await change("Could not move the project", move)) {
    notify(`Moved ${project.name} to ${to.name}. Its folder stays where it is.`)
  }
}

const [newWorkspaceOpen, setNewWorkspaceOpen] = createSignal(false)

export { newWorkspaceOpen }
export const openNewWorkspace = () => setNewWorkspaceOpen(true)
export const closeNewWorkspace = () => setNewWorkspaceOpen(false)

/** The id of the workspace whose settings are open. */
const [workspaceSettingsFor, setWorkspaceSettingsFor] = createSignal<string | null>(null)

export { workspaceSettingsFor }
export const openWorkspaceSettings = (id = currentWorkspace()?.id) => setWorkspaceSettingsFor(id ?? null)
export const closeWorkspaceSettings = () => setWorkspaceSettingsFor(null)

/** A project may belong to another workspace than the open one. */
export async function openProjectWorkspaceSettings(project: string): Promise<void> {
  const home = await bridge.invoke("workspace:of", project).catch(() => undefined)
  openWorkspaceSettings(home?.id)
}
