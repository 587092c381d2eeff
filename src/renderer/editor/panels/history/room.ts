/*
 * Puts the history panel in the left dock, with no commands or keys beside it.
 */
import type { Room } from "../../commands/room"
import { HistoryPanel } from "./history-panel"

export const HISTORY: Room = {
  panel: {
    dock: "left",
    id: "history",
    title: "History",
    icon: "history",
    command: "view.history",
    view: HistoryPanel,
  },
}
