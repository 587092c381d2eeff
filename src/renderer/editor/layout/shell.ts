// Which panels of the window show, and how wide. All of it belongs to this machine, never to a project.

import { batch, createSignal } from "solid-js"
import { LIBRARY_SCOPES } from "../../../shared/media/src-name"
import { leadTo, type Part } from "../ui/lead-focus"
import { createStored } from "../ui/stored"
import { type Dock, isOffered } from "./panels"
import type { Side } from "./widths"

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

/** What gave way in a narrow window. Nobody asked for that, and nothing remembers it. */
export const [sidesAway, setSidesAway] = createSignal<ReadonlySet<Side>>(new Set())

function createSide(side: Side, [isWanted, setWanted]: [() => boolean, (isWanted: boolean) => void]) {
  return {
    isWanted,
    isOpen: () => isWanted() && !sidesAway().has(side),
    setOpen(isOpen: boolean): void {
      batch(() => {
        setSidesAway((away) => new Set([...away].filter((other) => other !== side)))
        setWanted(isOpen)
      })
    },
  }
}

export const {
  isWanted: sidebarWanted,
  isOpen: sidebarOpen,
  setOpen: setSidebarOpen,
} = createSide("sidebar", createSignal(true))
export const {
  isWanted: rightWanted,
  isOpen: rightOpen,
  setOpen: setRightOpen,
} = createSide("right", createSignal(true))
/** The Agent dock, at the window's right end. */
export const { isOpen: chatOpen, setOpen: setChatOpen } = createSide(
  "chat",
  createStored("pelmor:chat-open", true, isFlag),
)
export const [chatWidth, setChatWidth] = createStored("pelmor:chat-width", 360, isWidth)
/** Past chats stand beside the one on show, where it has the room. */
export const [historyPanel, setHistoryPanel] = createStored("pelmor:chat-history-panel", true, isFlag)

export type DockMode = "chat" | "terminal"
const isDockMode = (value: unknown): value is DockMode => value === "chat" || value === "terminal"
/** The tab of the Agent dock. */
export const [dockMode, setDockMode] = createStored<DockMode>("pelmor:dock-mode", "chat", isDockMode)

/** What fills the window in the place of the panels, which stay as they are behind it. */
export const [cover, setCover] = createSignal<"program" | "export" | "agent" | null>(null)
export const programMax = () => cover() === "program"
export const dockMax = () => cover() === "agent"
export const exportShown = () => cover() === "export"

export const [searchOpen, setSearchOpen] = createSignal(false)
export const [shortcutsOpen, setShortcutsOpen] = createSignal(false)

/** Shows or hides a part of the window. One that is only covered comes on show instead. */
export function togglePart(isOpen: boolean, set: (isOpen: boolean) => void, part?: Part): void {
  const isCovered = cover() !== null && isOpen
  batch(() => {
    setCover(null)
    if (!isCovered) set(!isOpen)
  })
  if (part && (isCovered || !isOpen)) leadTo(part)
}

/** The Agent dock stands beside the Export page, too: only Program covers it. */
export function toggleAgent(): void {
  const isCovered = programMax() && chatOpen()
  batch(() => {
    if (!exportShown()) setCover(null)
    if (!isCovered) setChatOpen(!chatOpen())
  })
  if (chatOpen()) leadTo("agent")
}

export function showAgent(mode: DockMode): void {
  batch(() => {
    if (programMax()) setCover(null)
    setDockMode(mode)
    setChatOpen(true)
  })
  leadTo("agent")
}

export function toggleDockMax(): void {
  batch(() => {
    setCover(dockMax() ? null : "agent")
    setChatOpen(true)
  })
  leadTo("agent")
}

export function showExport(): void {
  setCover("export")
  leadTo("export")
}

export function isPanelShown(dock: Dock, id: string): boolean {
  if (cover() !== null) return false
  return dock === "left" ? sidebarOpen() && leftPanel() === id : rightOpen() && rightTab() === id
}

export function showPanel(dock: Dock, id: string): void {
  if (!isOffered(dock, id)) return
  batch(() => {
    setCover(null)
    if (dock === "left") {
      setLeftPanel(id)
      setSidebarOpen(true)
    } else {
      setRightTab(id)
      setRightOpen(true)
    }
  })
  leadTo(dock)
}

/** What the activity bar does: shows a panel, or closes the side bar that shows it already. */
export function togglePanel(id: string): void {
  if (leftPanel() === id && sidebarOpen()) togglePart(true, setSidebarOpen, "left")
  else showPanel("left", id)
}
