/*
 * Declares the commands that place the open source clip among the project's clips, show or hide
 * the Source monitor, and close its clip.
 */
import { projectCommands } from "../../commands/command"
import type { EditorProject } from "../../project/editor-project"
import { placeSource } from "./placing/place-source"
import { sourceOf, sourceVisible } from "./source-monitor"

/**
 * Placing and closing need an open clip; showing the monitor does not.
 */
const hasItem = (project: EditorProject) => sourceOf(project).item() !== null

export const SOURCE_COMMANDS = projectCommands([
  {
    id: "clip.insert",
    title: "Insert",
    icon: "insert",
    edits: "clips",
    menu: "Clip",
    isEnabled: hasItem,
    // Insert and Overwrite take the same path and differ only in this mode.
    run: (project) => placeSource(project, "insert"),
  },
  {
    id: "clip.overwrite",
    title: "Overwrite",
    icon: "overwrite",
    edits: "clips",
    menu: "Clip",
    isEnabled: hasItem,
    run: (project) => placeSource(project, "overwrite"),
  },
  {
    id: "view.source",
    title: "Source Monitor",
    icon: "video",
    menu: "View",
    group: 1,
    isChecked: sourceVisible,
    // Visibility is read when the command runs, so it turns around the state that the check mark
    // shows.
    run: (project) => sourceOf(project).show(!sourceVisible(project)),
  },
  {
    id: "source.close",
    title: "Close Source Clip",
    menu: "View",
    group: 1,
    isEnabled: hasItem,
    run: (project) => sourceOf(project).close(),
  },
])
