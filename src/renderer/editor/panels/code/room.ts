/*
 * Describes the Code panel, docked on the left with FilesPanel as its view.
 */
import type { Room } from "../../commands/room"
import { FilesPanel } from "./files-panel"

export const CODE: Room = {
  panel: {
    dock: "left",
    id: "files",
    title: "Code",
    icon: "code",
    command: "view.code",
    view: FilesPanel,
    isApart: true,
  },
}
