import { projectCommands } from "../commands/command"
import { exportShown, setCover } from "../layout/shell"
import { saveFrame } from "./preview/save-frame"

export const EXPORT_COMMANDS = projectCommands([
  {
    id: "file.export",
    title: "Export...",
    icon: "download",
    menu: "File",
    group: 2,
    isChecked: exportShown,
    run: () => setCover("export"),
  },
  {
    id: "file.saveFrame",
    title: "Save Current Frame...",
    icon: "image",
    menu: "File",
    group: 2,
    isEnabled: ({ scene }) => scene() !== undefined,
    run: saveFrame,
  },
])
