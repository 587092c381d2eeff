import { offerRooms } from "../commands/room"
import type { EditorProject } from "../project/editor-project"
import { SPEECH } from "../speech/room"
import { SETTINGS } from "./room"
import { SettingsPage } from "./settings-page"

/** They ask the app, which is there with a project. */
export function settings(_project: EditorProject) {
  offerRooms([SPEECH, SETTINGS])
  return <SettingsPage />
}
