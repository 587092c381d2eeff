/*
 * Puts exporting into the File menu: showing the export, starting it, cancelling what runs and
 * saving a single frame. Starting and saving need a scene in the picture, and starting also needs
 * the export to be shown. Cancelling goes by the running jobs of the given project, so those of
 * other projects go on.
 */
import { projectCommands } from "../commands/command"
import { exportShown, showExport } from "../layout/shell"
import type { EditorProject } from "../project/editor-project"
import { destination, startShown } from "./destination"
import { exportJobs } from "./jobs/export-jobs"
import { isRunning } from "./jobs/job-status"
import { saveFrame } from "./preview/save-frame"

export const EXPORT_COMMANDS = projectCommands([
  {
    id: "file.export",
    title: "Export...",
    words: "render save movie film video",
    icon: "download",
    menu: "File",
    group: 2,
    isChecked: exportShown,
    run: showExport,
  },
  {
    id: "export.start",
    title: "Start the Shown Export",
    icon: "download",
    menu: "File",
    group: 2,
    // A video goes out by its own button only.
    isEnabled: ({ picture }) => exportShown() && picture.scene() !== undefined && destination() !== "youtube",
    run: startShown,
  },
  {
    id: "export.cancel",
    title: "Cancel Exports",
    icon: "close",
    menu: "File",
    group: 2,
    // `running` is defined below the list, so this may be called only once the module has loaded.
    isEnabled: (project) => running(project).length > 0,
    // Walks a filtered copy, so a job that stops meanwhile doesn't shift the others.
    run(project) {
      for (const { jobId } of running(project)) exportJobs(project.main).cancel(jobId)
    },
  },
  {
    id: "file.saveFrame",
    title: "Save Current Frame...",
    words: "screenshot still picture snapshot",
    icon: "image",
    menu: "File",
    group: 2,
    isEnabled: ({ picture }) => picture.scene() !== undefined,
    run: saveFrame,
  },
])

/** What a project exports now. */
const running = (project: EditorProject) => exportJobs(project.main).of(project).filter(isRunning)
