import { createSignal } from "solid-js"
import type { EditorProject } from "./editor-project"

/** The pages that need no open project. */
export type PageName = "projects" | "research" | "chats" | "settings"

/** The page that the editor's window shows. */
export type Route = { name: PageName; section?: string } | { name: "project"; id: string }

export const [route, setRoute] = createSignal<Route>({ name: "projects" })

/** The one project that the window has open; it stays so while another page is shown. */
export const [project, setProject] = createSignal<EditorProject | null>(null)
