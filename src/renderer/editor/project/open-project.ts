import { createSignal } from "solid-js"
import { bridge } from "../../host/bridge"
import { Mount } from "../../host/mount"
import type { OpenMount } from "./build"
import { createEditorProject, type EditorProject } from "./editor-project"
import { noMedia } from "./no-media"

/** The page that the editor's window shows. */
export type Route = { name: "projects" } | { name: "project"; id: string } | { name: "chats" } | { name: "settings" }

export const [route, setRoute] = createSignal<Route>({ name: "projects" })

/** The one project that the window has open; it stays so while another page is shown. */
export const [project, setProject] = createSignal<EditorProject | null>(null)

// For developer tools and tests of the whole window.
Object.assign(globalThis, { __pelmorEditor: { project } })

export async function openProject(id: string): Promise<void> {
  const last = project()
  if (last?.id !== id) {
    last?.report()
    last?.dispose()
    const openMount: OpenMount = (inspect, onChange) =>
      new Mount({ projectId: id, openMedia: noMedia, inspect, onChange })
    setProject(createEditorProject(id, bridge, openMount))
  }
  setRoute({ name: "project", id })
  if (last?.id !== id) await project()?.load()
}
