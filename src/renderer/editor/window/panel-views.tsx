import type { JSX } from "solid-js"
import type { Dock } from "../layout/panels"
import type { EditorProject } from "../project/editor-project"

/** What draws each panel of `layout/panels.ts`, by its dock and id. */
const PANEL_VIEWS: Record<`${Dock}:${string}`, (project: EditorProject) => JSX.Element> = {}

export const panelView = (dock: Dock, id: string) => PANEL_VIEWS[`${dock}:${id}`]
