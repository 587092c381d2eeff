// What a room of the editor adds to its window. `window/rooms.ts` lists them all.

import type { Component } from "solid-js"
import { type Dock, offerPanels, type PanelDef } from "../layout/panels"
import { isPanelShown, showPanel } from "../layout/shell"
import type { EditorProject } from "../project/editor-project"
import type { PageName } from "../project/route"
import type { IconName } from "../ui/icon"
import { type Command, offerCommands, type ProjectCommand, projectCommands, type Substitute } from "./command"
import { type Binding, offerBindings } from "./keys/bindings"
import type { Entry } from "./search/entries"
import type { SettingGroup } from "./settings/groups"

export interface Room {
  /** In the order in which menus show them. */
  commands?: readonly Command[]
  /** What commands of other rooms do while people work in this one. */
  substitutes?: readonly Substitute[]
  keys?: readonly Binding[]
  panel?: Panel
  page?: Page
  settings?: readonly SettingsSection[]
  /** Stand above every page, and show themselves when a command opens them. */
  dialogs?: Component
  /** What the search finds now, beside commands and projects. */
  entries?: () => readonly Entry[]
  /** What can't go on here until the person has said something. Every page tells of it. */
  waiting?: () => readonly Waiting[]
}

export interface Waiting {
  /** Who waits for what, in a few words. */
  text: string
  /** Leads to where it is answered. */
  show(): void
}

export interface Panel extends PanelDef {
  view: Component<{ project: EditorProject }>
  /** For one that most projects don't need: the activity bar has its button where this holds, or while it shows. */
  isWanted?(project: EditorProject): boolean
  /** What it lists is not in the film, so that Delete and its like are about that. */
  isApart?: boolean
}

/** A page that fills the window between its bars; an open project stays open behind it. */
export interface Page {
  name: PageName
  title: string
  icon: IconName
  /** Where its button stands in the activity bar: over the panels, under them, or at the very end. */
  place: "over" | "under" | "end"
  view: Component
}

/** Rows that a room adds to a section of the settings page, each a `Setting`. */
export interface SettingsSection {
  group: SettingGroup
  view: Component
}

let offered: readonly Room[] = []

/** Joins what the rooms add, once and before anything is drawn. */
export function offerRooms(rooms: readonly Room[]): void {
  offered = rooms
  const panels = rooms.flatMap(({ panel }) => panel ?? [])
  offerPanels(panels)
  offerCommands(
    [...rooms.flatMap(({ commands = [] }) => commands), ...projectCommands(panels.map(panelCommand))],
    rooms.flatMap(({ substitutes = [] }) => substitutes),
  )
  offerBindings(rooms.flatMap(({ keys = [] }) => keys))
}

const panelCommand = ({ dock, id, title, words, icon, command }: Panel): ProjectCommand => ({
  id: command,
  title,
  words,
  icon,
  menu: "View",
  submenu: "Panels",
  group: dock === "left" ? 0 : 1,
  isChecked: () => isPanelShown(dock, id),
  run: () => showPanel(dock, id),
})

export const allRooms = () => offered

export const allWaiting = () => offered.flatMap(({ waiting }) => waiting?.() ?? [])

export const panelsIn = (dock: Dock) => offered.flatMap(({ panel }) => (panel?.dock === dock ? panel : []))

export const pageNamed = (name: string) => offered.find(({ page }) => page?.name === name)?.page

export const pagesAt = (place: Page["place"]) => offered.flatMap(({ page }) => (page?.place === place ? page : []))

export const settingsOf = (group: SettingGroup) =>
  offered.flatMap(({ settings = [] }) => settings.filter((section) => section.group === group))
