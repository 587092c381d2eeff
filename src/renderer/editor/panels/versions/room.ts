/*
 * Describes the Versions panel and its place on the left, together with the notice about kept
 * edits.
 */
import type { Room } from "../../commands/room"
import { KeptEditsNotice } from "./kept-edits"
import { VersionsPanel } from "./versions-panel"

export const VERSIONS: Room = {
  dialogs: KeptEditsNotice,
  panel: {
    dock: "left",
    id: "versions",
    title: "Versions",
    icon: "versions",
    command: "view.versions",
    view: VersionsPanel,
    isApart: true,
  },
}
