// The table of commands: the rows of every room, in the order in which menus and lists show them.

import { bridge } from "../../host/bridge"
import { type Command, projectCommands } from "../commands/command"
import { layout, layoutChanged, resetLayout, useLayout } from "../layout/layout-memory"
import { LAYOUTS } from "../layout/layouts"
import {
  bottomTab,
  cover,
  exportShown,
  metersShown,
  programMax,
  rightOpen,
  searchOpen,
  setBottomTab,
  setCover,
  setMetersShown,
  setRightOpen,
  setSearchOpen,
  setShortcutsOpen,
  setSidebarOpen,
  sidebarOpen,
  togglePart,
} from "../layout/shell"
import type { EditorProject } from "../project/editor-project"
import { ZOOM_STEP, zoomTimeline } from "../timeline/commands"
import { timelineOf } from "../timeline/timeline"
import { focusMenuBar } from "../ui/menu/focus-menu-bar"
import { notify } from "../ui/toast"

/**
 * One row for each entry of `LAYOUTS`, in its order, then the reset in a group of its own. The
 * literal types behind `as const` keep `menu` and `submenu` from widening to plain strings inside
 * the `map`.
 */
const LAYOUT_COMMANDS = projectCommands([
  ...LAYOUTS.map(({ id, title }) => ({
    id: `layout.${id}`,
    title,
    menu: "View" as const,
    submenu: "Layouts" as const,
    // While the export is shown no layout is checked, though `layout()` still names one.
    isChecked: () => layout() === id && !exportShown(),
    run() {
      // A cover hides the parts of a layout, so it goes first; otherwise the chosen layout would
      // stay behind it.
      setCover(null)
      useLayout(id)
    },
  })),
  {
    id: "layout.reset",
    title: "Reset to Saved Layout",
    menu: "View",
    submenu: "Layouts",
    group: 1,
    // The current layout must have been changed, or there is nothing to reset.
    isEnabled: () => layoutChanged(layout()) && !exportShown(),
    run() {
      setCover(null)
      resetLayout()
    },
  },
])

/** Zooms the timeline or the picture, whichever was pressed last. */
function zoomFocused(project: EditorProject, factor: number): void {
  // Where there is no timeline to be had, the zoom falls through to the picture, even if the
  // timeline was pressed last. Without a canvas nothing happens.
  const timeline = project.workplace.place() === "timeline" ? timelineOf(project) : undefined
  if (timeline) zoomTimeline(timeline, factor)
  else project.canvas()?.zoomBy(factor)
}

function fitFocused(project: EditorProject): void {
  const timeline = project.workplace.place() === "timeline" ? timelineOf(project) : undefined
  if (timeline) timeline.viewport.fit()
  else project.canvas()?.fit()
}

/**
 * Rows within `projectCommands` can take the project as the argument of `run`, as the zooms do.
 * Search and full screen stay outside, since they need none.
 */
const VIEW_COMMANDS: Command[] = [
  {
    id: "view.search",
    title: "Search Commands...",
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
      // The side bar may be open and yet lie under a cover. It then counts as not shown, so the
      // check mark follows what is seen.
      isChecked: () => sidebarOpen() && !cover(),
      run: () => togglePart(sidebarOpen(), setSidebarOpen, "left"),
    },
    {
      id: "view.right",
      title: "Toggle Secondary Side Bar",
      icon: "sidebarRight",
      menu: "View",
      group: 2,
      isChecked: () => rightOpen() && !cover(),
      run: () => togglePart(rightOpen(), setRightOpen, "right"),
    },
    {
      id: "view.maximizeProgram",
      title: "Maximize Program Monitor",
      icon: "maximize",
      menu: "View",
      group: 2,
      isChecked: programMax,
      // "program" is one value of the cover, so maximizing replaces whatever other cover was
      // there.
      run: () => setCover(programMax() ? null : "program"),
    },
    {
      id: "view.mixer",
      title: "Audio Mixer",
      words: "volume levels faders",
      menu: "View",
      group: 2,
      isChecked: () => bottomTab() === "mixer" && !cover(),
      // The mixer is one of the bottom tabs and has no switch of its own. The setter turns the yes
      // or no into a tab: yes gives "mixer", no brings "timeline" back.
      run: () =>
        togglePart(bottomTab() === "mixer", (isShown) => setBottomTab(isShown ? "mixer" : "timeline"), "bottom"),
    },
    {
      id: "view.meters",
      title: "Audio Meters",
      words: "loudness levels",
      menu: "View",
      group: 2,
      isChecked: () => metersShown() && !cover(),
      run: () => togglePart(metersShown(), setMetersShown),
    },
    {
      id: "view.zoomIn",
      title: "Zoom In",
      menu: "View",
      group: 3,
      run: (project) => zoomFocused(project, ZOOM_STEP),
    },
    {
      id: "view.zoomOut",
      title: "Zoom Out",
      menu: "View",
      group: 3,
      // The inverse of the step for zooming in: both factors multiply to 1, so one press undoes
      // the other as long as no limit is met.
      run: (project) => zoomFocused(project, 1 / ZOOM_STEP),
    },
    { id: "view.fit", title: "Zoom to Fit", menu: "View", group: 3, run: fitFocused },
    {
      id: "view.actual",
      title: "Monitor at 100%",
      menu: "View",
      group: 3,
      // Sets an absolute scale on the picture, whichever place was pressed last.
      run: ({ canvas }) => canvas()?.zoomTo(1),
    },
  ]),
  {
    id: "view.fullScreen",
    title: "Toggle Full Screen",
    words: "maximize",
    menu: "View",
    group: 5,
    run: () => bridge.invoke("app:toggle-full-screen"),
  },
]

const HELP_COMMANDS: Command[] = [
  // In no menu: whoever finds it there is there already.
  { id: "view.menuBar", title: "Go to the Menu Bar", run: focusMenuBar },
  {
    id: "help.shortcuts",
    title: "Keyboard Shortcuts",
    words: "keys hotkeys",
    icon: "keyboard",
    menu: "Help",
    run() {
      // The search closes first, so that the shortcuts don't open with it still there.
      setSearchOpen(false)
      setShortcutsOpen(true)
    },
  },
  {
    id: "help.logs",
    title: "Show Logs",
    menu: "Help",
    group: 1,
    async run() {
      // An answer that isn't empty is the reason why the logs couldn't be shown, and it goes to
      // the person as an error. No answer means that it worked.
      const hindrance = await bridge.invoke("app:show-logs")
      if (hindrance) notify(hindrance, "error")
    },
  },
  {
    id: "help.notices",
    title: "Open Source Notices",
    menu: "Help",
    group: 1,
    run: () => bridge.invoke("app:open-notices"),
  },
]

export const WINDOW_COMMANDS: readonly Command[] = [...LAYOUT_COMMANDS, ...VIEW_COMMANDS, ...HELP_COMMANDS]
