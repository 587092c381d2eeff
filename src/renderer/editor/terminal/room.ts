/*
 * Contributes the install dialog to the editor, and no commands or settings.
 */
import type { Room } from "../commands/room"
import { InstallDialog } from "./install-dialog"

export const TERMINAL: Room = { dialogs: InstallDialog }
