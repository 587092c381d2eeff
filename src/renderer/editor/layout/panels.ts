// The panels that the side bars can show, as the rooms of the editor offer them.

import type { IconName } from "../ui/icon"

/** "left" is the primary side bar, chosen from the activity bar; "right" the secondary one, with tabs. */
export type Dock = "left" | "right"

export interface PanelDef {
  dock: Dock
  /** Unique on its dock. */
  id: string
  title: string
  /** What is found there, for the search. */
  words?: string
  icon: IconName
  /** The command that shows it. */
  command: string
  /** It keeps what it holds while another tab shows. */
  keepAlive?: boolean
}

let offered: readonly PanelDef[] = []

/** Once and before anything is drawn. */
export function offerPanels(panels: readonly PanelDef[]): void {
  offered = panels
}

export const isOffered = (dock: Dock, id: string) => offered.some((panel) => panel.dock === dock && panel.id === id)
