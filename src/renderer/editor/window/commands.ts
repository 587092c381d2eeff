// The table of commands: the rows of every room, in the order in which menus and lists show them.

import { bridge } from "../../host/bridge"
import { type Command, projectCommands } from "../commands/command"
import { DASHBOARD_COMMANDS } from "../dashboard/commands"
import { FRAME_COMMANDS } from "../inspector/frame-size/commands"
import { layout, layoutChanged, resetLayout, useLayout } from "../layout/layout-memory"
import { LAYOUTS } from "../layout/layouts"
import { PANELS } from "../layout/panels"
import {
  leftPanel,
  programMax,
  rightOpen,
  rightTab,
  searchOpen,
  setProgramMax,
  setRightOpen,
  setSearchOpen,
  setShortcutsOpen,
  setSidebarOpen,
  showPanel,
  sidebarOpen,
  toggleSide,
} from "../layout/shell"
import { PLAYBACK_COMMANDS } from "../monitor/commands"
import { TOOL_COMMANDS } from "../timeline/tools/commands"

const HISTORY_COMMANDS = projectCommands([
  {
    id: "edit.undo",
    title: "Undo",
    icon: "undo",
    menu: "Edit",
    isEnabled: ({ undoState }) => undoState().canUndo,
    run: ({ undo }) => undo(),
  },
  {
    id: "edit.redo",
    title: "Redo",
    icon: "redo",
    menu: "Edit",
    isEnabled: ({ undoState }) => undoState().canRedo,
    run: ({ undo }) => undo(true),
  },
])

const PANEL_COMMANDS = projectCommands(
  PANELS.map(({ dock, id, title, icon, command }) => ({
    id: command,
    title,
    icon,
    menu: "View",
    submenu: "Panels",
    group: dock === "left" ? 0 : 1,
    isChecked: () => (dock === "left" ? sidebarOpen() && leftPanel() === id : rightOpen() && rightTab() === id),
    run: () => showPanel(dock, id),
  })),
)

const LAYOUT_COMMANDS = projectCommands([
  ...LAYOUTS.map(({ id, title }) => ({
    id: `layout.${id}`,
    title,
    menu: "View" as const,
    submenu: "Layouts" as const,
    isChecked: () => layout() === id,
    run: () => useLayout(id),
  })),
  {
    id: "layout.reset",
    title: "Reset to Saved Layout",
    menu: "View",
    submenu: "Layouts",
    group: 1,
    isEnabled: () => layoutChanged(layout()),
    run: resetLayout,
  },
])

const VIEW_COMMANDS: Command[] = [
  {
    id: "view.search",
    title: "Search Commands…",
    icon: "search",
    menu: "View",
    group: 1,
    run: () => setSearchOpen(!searchOpen()),
  },
  ...projectCommands([
    {
      id: "view.sidebar",
      title: "Toggle Primary Side Bar",
      icon: "sidebarLeft",
      menu: "View",
      group: 2,
      isChecked: () => sidebarOpen() && !programMax(),
      run: () => toggleSide(sidebarOpen, setSidebarOpen),
    },
    {
      id: "view.right",
      title: "Toggle Secondary Side Bar",
      icon: "sidebarRight",
      menu: "View",
      group: 2,
      isChecked: () => rightOpen() && !programMax(),
      run: () => toggleSide(rightOpen, setRightOpen),
    },
    {
      id: "view.maximizeProgram",
      title: "Maximize Program Monitor",
      icon: "maximize",
      menu: "View",
      group: 2,
      isChecked: programMax,
      run: () => setProgramMax(!programMax()),
    },
  ]),
  {
    id: "view.fullScreen",
    title: "Toggle Full Screen",
    menu: "View",
    group: 5,
    run: () => bridge.invoke("app:toggle-full-screen"),
  },
]

const HELP_COMMANDS: Command[] = [
  {
    id: "help.shortcuts",
    title: "Keyboard Shortcuts",
    icon: "keyboard",
    menu: "Help",
    run() {
      setSearchOpen(false)
      setShortcutsOpen(true)
    },
  },
  { id: "help.logs", title: "Show Logs", menu: "Help", group: 1, run: () => bridge.invoke("app:show-logs") },
  {
    id: "help.notices",
    title: "Open Source Notices",
    menu: "Help",
    group: 1,
    run: () => bridge.invoke("app:open-notices"),
  },
]

export const COMMANDS: readonly Command[] = [
  ...DASHBOARD_COMMANDS,
  ...FRAME_COMMANDS,
  ...HISTORY_COMMANDS,
  ...PLAYBACK_COMMANDS,
  ...PANEL_COMMANDS,
  ...LAYOUT_COMMANDS,
  ...TOOL_COMMANDS,
  ...VIEW_COMMANDS,
  ...HELP_COMMANDS,
]
