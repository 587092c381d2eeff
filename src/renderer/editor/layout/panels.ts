// Every panel that a side bar can show is one row here; the window's activity bar, tabs, menus, keys and layouts read it.

import type { IconName } from "../ui/icon"

/** "left" is the primary side bar, chosen from the activity bar; "right" the secondary one, with tabs. */
export type Dock = "left" | "right"

export interface PanelDef {
  dock: Dock
  /** Unique on its dock. */
  id: string
  title: string
  icon: IconName
  /** The command that shows it. */
  command: string
  /** It keeps what it holds while another tab shows. */
  keepAlive?: boolean
}

export const PANELS: readonly PanelDef[] = [
  { dock: "left", id: "layers", title: "Layers", icon: "layers", command: "view.layers" },
  { dock: "left", id: "assets", title: "Project", icon: "media", command: "view.assets" },
  { dock: "left", id: "effects", title: "Effects", icon: "effects", command: "view.effects" },
  { dock: "left", id: "files", title: "Code", icon: "code", command: "view.code" },
  { dock: "left", id: "markers", title: "Markers", icon: "marker", command: "view.markers" },
  { dock: "left", id: "history", title: "History", icon: "history", command: "view.history" },
  { dock: "left", id: "versions", title: "Versions", icon: "versions", command: "view.versions" },
  { dock: "left", id: "scopes", title: "Scopes", icon: "scopes", command: "view.scopes" },
  {
    dock: "right",
    id: "properties",
    title: "Properties",
    icon: "settings",
    command: "view.properties",
    keepAlive: true,
  },
  { dock: "right", id: "effects", title: "Effect Controls", icon: "effects", command: "view.effectControls" },
  { dock: "right", id: "color", title: "Color", icon: "color", command: "view.color" },
  { dock: "right", id: "info", title: "Info", icon: "info", command: "view.info" },
  { dock: "right", id: "metadata", title: "Metadata", icon: "file", command: "view.metadata" },
]

export const panelsIn = (dock: Dock) => PANELS.filter((panel) => panel.dock === dock)

export const panelDef = (dock: Dock, id: string) => PANELS.find((panel) => panel.dock === dock && panel.id === id)

export const isRegistered = (dock: Dock, id: string) => panelDef(dock, id) !== undefined
