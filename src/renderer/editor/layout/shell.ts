// Which panels of the window show, and how wide. All of it belongs to this machine, never to a project.

import { batch, createSignal } from "solid-js"
import { LIBRARY_SCOPES } from "../../../shared/media/src-name"
import { createStored } from "../ui/stored"
import { isRegistered } from "./panels"

const isText = (value: unknown): value is string => typeof value === "string"
const isFlag = (value: unknown): value is boolean => typeof value === "boolean"
const isWidth = (value: unknown): value is number => typeof value === "number" && value > 0

export type BottomTab = "timeline" | "mixer"
const isBottomTab = (value: unknown): value is BottomTab => value === "timeline" || value === "mixer"

/** The panel of the primary side bar. */
export const [leftPanel, setLeftPanel] = createStored("pelmor:left-panel", "layers", isText)
/** The tab of the secondary side bar. */
export const [rightTab, setRightTab] = createStored("pelmor:right-tab", "properties", isText)
export const [bottomTab, setBottomTab] = createStored<BottomTab>("pelmor:bottom-tab", "timeline", isBottomTab)
export const [metersShown, setMetersShown] = createStored("pelmor:meters", true, isFlag)
export const [sidebarWidth, setSidebarWidth] = createStored("pelmor:sidebar-width", 240, isWidth)
export const [rightWidth, setRightWidth] = createStored("pelmor:right-width", 360, isWidth)
/** The width of the list in Effect Controls; 0 until somebody drags its edge. */
export const [effectSplit, setEffectSplit] = createStored("pelmor:effects-split", 0, isWidth)
export const [sourceWidth, setSourceWidth] = createStored("pelmor:source-width", 420, isWidth)
/** The layout in use has a place for the Source monitor. */
export const [sourceDocked, setSourceDocked] = createStored("pelmor:source-docked", true, isFlag)

export type FileView = "list" | "thumbnails"
export const isFileView = (value: unknown): value is FileView => value === "list" || value === "thumbnails"
/** How the Project panel shows files. */
export const [projectView, setProjectView] = createStored<FileView>("pelmor:project-view", "thumbnails", isFileView)

/** The project's own library, and those that it shares with others. */
export const PROJECT_SCOPES = ["project", ...LIBRARY_SCOPES] as const
export type ProjectScope = (typeof PROJECT_SCOPES)[number]
const isProjectScope = (value: unknown): value is ProjectScope => PROJECT_SCOPES.some((scope) => scope === value)
/** The tab of the Project panel. */
export const [projectScope, setProjectScope] = createStored<ProjectScope>(
  "pelmor:project-scope",
  "project",
  isProjectScope,
)
/** The width of a file's picture in the Project panel. */
export const [iconSize, setIconSize] = createStored("pelmor:icon-size", 110, isWidth)
/** What its files are sorted by, as `readSort` reads it. */
export const [projectSort, setProjectSort] = createStored("pelmor:project-sort", "name", isText)

const [sidebarOpen, openSidebar] = createSignal(true)
const [rightOpen, openRight] = createSignal(true)
/** Program fills the editor; the rest stays as it was, hidden. */
const [programMax, maximizeProgram] = createSignal(false)

export { programMax, rightOpen, sidebarOpen }

/** The Export page stands in the place of the panels, which stay as they are behind it. */
export const [exportShown, setExportShown] = createSignal(false)
export const [searchOpen, setSearchOpen] = createSignal(false)
export const [shortcutsOpen, setShortcutsOpen] = createSignal(false)

export function setProgramMax(isMaximized: boolean): void {
  maximizeProgram(isMaximized)
}

export function setSidebarOpen(isOpen: boolean): void {
  maximizeProgram(false)
  openSidebar(isOpen)
}

export function setRightOpen(isOpen: boolean): void {
  maximizeProgram(false)
  openRight(isOpen)
}

/** Opens or closes a side bar. One that is open behind a maximized Program comes back instead. */
export function toggleSide(isOpen: () => boolean, set: (isOpen: boolean) => void): void {
  if (programMax() && isOpen()) maximizeProgram(false)
  else set(!isOpen())
}

export function showPanel(dock: "left" | "right", id: string): void {
  if (!isRegistered(dock, id)) return
  batch(() => {
    setExportShown(false)
    if (dock === "left") {
      setLeftPanel(id)
      setSidebarOpen(true)
    } else {
      setRightTab(id)
      setRightOpen(true)
    }
  })
}

/** What the activity bar does: shows a panel, or closes the side bar that shows it already. */
export function togglePanel(id: string): void {
  if (leftPanel() === id && sidebarOpen() && !exportShown()) toggleSide(sidebarOpen, setSidebarOpen)
  else showPanel("left", id)
}
