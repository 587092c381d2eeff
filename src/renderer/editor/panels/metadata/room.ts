/*
 * Places the metadata panel on the right dock under the view.metadata command.
 */
import type { Room } from "../../commands/room"
import { MetadataPanel } from "./metadata-panel"

export const METADATA: Room = {
  panel: {
    dock: "right",
    id: "metadata",
    title: "Metadata",
    icon: "file",
    command: "view.metadata",
    view: MetadataPanel,
  },
}
